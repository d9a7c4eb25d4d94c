import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { attempt } from "../../src/base/attempt.ts";
import { transcriptText } from "../../src/record/index.ts";
import type { Person } from "./live.ts";
import type { Dropped } from "./synced-folder.ts";

/** What really happened. */
export type Ledger = {
  day: number;
  isFlat: boolean;
  /** The colleague has a folder of his own beside Sarah's. */
  isTeam: boolean;
  said: { sentence: string; id: string; startedAt: number; by: string; isDeleted?: true }[];
  typed: { sentence: string; path: string; day: number; on: string; isGone?: true }[];
  /** What somebody renamed, ticked or filed. */
  changed: { id: string; day: number; on: string }[];
  faults: string[];
  /** Where each computer keeps its meetings by now. */
  bases?: Record<string, string>;
};

export type Verdict = {
  faults: string[];
  /** What a service dropped that keeps only the later of two files. */
  excused: string[];
  /** Texts that stand beside a file, since two had changed it. */
  copies: number;
};

type Given = { ledger: Ledger; sarah: Person[]; omar: Person; trash: string; dropped: Dropped[] };

/** Holds the files and what each computer shows against the ledger. */
export function verdictOf({ ledger, sarah, omar, trash, dropped }: Given): Verdict {
  const faults = [...ledger.faults];
  const excused: string[] = [];
  const places = [...sarah, omar].map(({ place }) => place!.root);
  const vaults = sarah.map(({ home }) => join(home, "Vaults"));
  const everything = [...places, ...vaults, trash]
    .flatMap((root) => textsBelow(root).map(({ text }) => text))
    .join("\n");
  for (const note of ledger.typed) {
    const { sentence, path, day, on } = note;
    if (note.isGone || everything.includes(sentence)) continue;
    // A life that goes on in these homes isn't to blame.
    note.isGone = true;
    // Only where somebody has changed the meeting on another computer, too, since the service last looked.
    const both = dropped.find(({ text }) => text.includes(sentence));
    const isTyped = ledger.typed.some(
      (one) => both?.kept.includes(one.sentence) && !both.text.includes(one.sentence),
    );
    const isChanged = ledger.changed.some(
      (one) => one.on !== on && Math.abs(one.day - day) < 10 && digitsOf(path).includes(digitsOf(one.id)),
    );
    const isExcused = both && (isTyped || isChanged);
    (isExcused ? excused : faults).push(`day ${day}: "${sentence}" is gone from ${path}`);
  }

  const [root = ""] = places;
  const texts = textsBelow(root);
  // Somebody wrote into a file while its folder was renamed elsewhere: the service brings that one file back.
  const isWhole = (path: string) =>
    readdirSync(join(root, dirname(path))).some((name) => name.endsWith(".meeting"));
  const transcripts = texts.filter(({ path }) => basename(path) === "Transcript.md" && isWhole(path));
  // A file in which somebody writes after its meeting was deleted elsewhere comes back with the service.
  const untouched = texts.filter(
    ({ path, text }) =>
      /^(?:Minutes|Transcript)\b/.test(basename(path)) &&
      !ledger.typed.some((note) => text.includes(note.sentence)),
  );
  for (const { sentence, id, by, isDeleted } of ledger.said) {
    // What was on its way when it was deleted is left to the computer that recorded it, which still shows it.
    if (
      isDeleted &&
      by !== omar.name &&
      !sarah.some(({ store }) => store.list().some((row) => row.id === id))
    )
      for (const { path, text } of untouched)
        if (text.includes(sentence))
          faults.push(`${by}'s ${id} is deleted, and "${sentence}" stands in ${path}`);
    if (isDeleted || by === "Phone") continue;
    const found = transcripts.filter(({ text }) => text.includes(sentence)).map(({ path }) => path);
    // A computer that gets another folder takes a copy along; and of Omar's meetings Sarah has copies of her own.
    const bases = new Set(found.map((path) => path.split("/")[0]));
    if (found.length === 0 || (by !== omar.name && found.length > bases.size))
      faults.push(
        `"${sentence}" of ${by}'s ${id} stands in ${found.length} transcripts: ${found.join(", ")}`,
      );
    if (by === omar.name) continue;
    for (const { name, base, place, store } of sarah) {
      const isThere = found.some((path) => join(place!.root, path).startsWith(base));
      const shown = attempt(() => transcriptText(store.load(id)));
      if (isThere && shown !== undefined && !shown.includes(sentence))
        faults.push(`"${sentence}" of ${by}'s ${id} isn't shown on ${name}`);
    }
  }
  const copies = texts.filter(({ path }) => /\((?:edited|.*conflicted copy)/.test(basename(path))).length;
  return { faults, excused, copies };
}

/** A folder's path holds the minute in which its meeting began, as the id does. */
const digitsOf = (text: string): string => text.replace(/\D/g, "");

/** The texts of a folder. The shortcuts by topic lead to the same files. */
export function textsBelow(folder: string, which = /\.md$/): { path: string; text: string }[] {
  const paths = existsSync(folder) ? readdirSync(folder, { recursive: true }).map(String).sort() : [];
  return paths
    .filter((path) => which.test(path) && !/(?:^|\/)By (?:Topic|Project)\//.test(path))
    .filter((path) => statSync(join(folder, path), { throwIfNoEntry: false })?.isFile())
    .map((path) => ({ path, text: readFileSync(join(folder, path), "utf8") }));
}
