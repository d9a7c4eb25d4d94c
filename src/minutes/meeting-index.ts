import { existsSync, rmdirSync, rmSync } from "node:fs";
import { basename, dirname, join, sep } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { localDay, localTime } from "../base/local-time.ts";
import { dur, type MeetingListRow } from "../record/index.ts";
import { MONTHS } from "../words/dates.ts";
import { isOrgDirName, NAMES, UNSORTED } from "./layout.ts";
import { hyphened } from "./minutes-markdown.ts";
import { tidyUnfinished } from "./own-folder.ts";
import { shortcutsOf, writeShortcuts } from "./shortcuts.ts";
import type { MinutesStore } from "./store.ts";

type Bases = Pick<MinutesStore, "exportBases">;

/** The person may call the base itself like an organisation. */
const isOrgFolder = ({ exportBases }: Bases, root: string) =>
  isOrgDirName(basename(root)) && !exportBases.isBase(root);

/** Rebuilds the given roots, and once each the export bases that they belong to. */
export function reindex(store: Bases & Pick<MinutesStore, "rebuildIndex">, roots: (string | null)[]): void {
  const bases = new Set<string>();
  for (const root of new Set(roots)) {
    if (!root) continue;
    const ofOrganisation = isOrgFolder(store, root);
    if (ofOrganisation) store.rebuildIndex(root);
    bases.add(ofOrganisation ? dirname(root) : root);
  }
  for (const base of bases) store.rebuildIndex(base);
}

/** Collects the folders whose index is asked for; the answer rebuilds them, once each, and the owner's vaults. */
export function deferIndexes(store: Pick<MinutesStore, "reindex" | "vault">): () => void {
  const rebuildVaults = store.vault.holdRebuilds?.();
  const wanted = new Set<string | null>();
  store.reindex = (roots) => {
    for (const root of roots) wanted.add(root);
  };
  return () => {
    rebuildVaults?.();
    Reflect.deleteProperty(store, "reindex");
    if (wanted.size > 0) store.reindex([...wanted]);
  };
}

/** A meeting with its folder for people, which lies `below` a root. */
export type ExportedRow = MeetingListRow & { below: string };

/** The meetings exported below a root, newest first. */
export function allIn(store: Pick<MinutesStore, "list">, root: string): ExportedRow[] {
  const start = root + sep;
  return store
    .list()
    .filter(({ exportDir }) => exportDir?.startsWith(start) && existsSync(exportDir))
    .map((row) => ({ ...row, below: row.exportDir!.slice(start.length) }))
    .sort((a, b) => (b.startedAt ?? 0) - (a.startedAt ?? 0));
}

const firstOf = ({ below }: ExportedRow) => below.split(sep)[0]!;

/** Writes the Index.md and the shortcut folders of an organisation's folder or of the export base. */
export function rebuildIndex(store: Bases & Pick<MinutesStore, "allIn" | "shortcuts">, root: string): void {
  if (!existsSync(root)) return;
  const ofOrganisation = isOrgFolder(store, root);
  const all = store.allIn(root);
  // The base never lists the titles of an organisation's meetings.
  const listed = ofOrganisation ? all : all.filter((row) => !isOrgDirName(firstOf(row)));
  const shortcuts = shortcutsOf(listed, ofOrganisation);
  writeShortcuts(root, shortcuts, all.length > 0 ? store.shortcuts.get(root) : undefined);
  store.shortcuts.set(root, shortcuts);

  tidyUnfinished(root);
  const index = join(root, "Index.md");
  if (all.length === 0) {
    rmSync(index, { force: true });
    if (ofOrganisation) attempt(() => rmdirSync(root));
    return;
  }
  const text = ofOrganisation
    ? orgIndex(basename(root), meetingLines(listed))
    : rootIndex(
        all.map(firstOf).filter(isOrgDirName),
        listed.length > 0
          ? ["Newest first. Browse by subject in the **By Topic** folder.", "", ...meetingLines(listed)]
          : [],
      );
  atomicWrite(index, text);
}

function orgIndex(folder: string, lines: string[]): string {
  return `${[
    `# ${labelOf(folder)} meetings`,
    "",
    "Newest first. Each meeting has its own folder with Minutes, Transcript and Audio. Browse by subject in **By Topic** and by project in **By Project** (shortcuts, generated automatically).",
    "",
    ...lines,
  ].join("\n")}\n`;
}

const labelOf = (folder: string) => (folder === UNSORTED ? "Unsorted" : folder);

/** `folders` holds the organisation folder of each meeting that lies in one. */
function rootIndex(folders: string[], legacyLines: string[]): string {
  const fixed: string[] = Object.values(NAMES);
  const others = [...new Set(folders)].filter((name) => !fixed.includes(name) && name !== UNSORTED).sort();
  const links = [...fixed, ...others, UNSORTED].flatMap((folder) => {
    const count = folders.filter((name) => name === folder).length;
    return count > 0 ? [`[${labelOf(folder)} (${count})](${encodeURIComponent(folder)}/Index.md)`] : [];
  });
  return [
    "# Meetings",
    "",
    links.join(" · ") || "No organised meetings yet.",
    "",
    ...(legacyLines.length > 0 ? ["## Earlier meetings", "", ...legacyLines, ""] : []),
  ].join("\n");
}

function meetingLines(meetings: ExportedRow[]): string[] {
  let month = "";
  return meetings.flatMap((meeting) => {
    const [year, monthNumber] = localDay(meeting.startedAt ?? 0, meeting.timezone).split("-");
    const heading = `## ${year} · ${MONTHS.en[Number(monthNumber) - 1]}`;
    const isNew = heading !== month;
    month = heading;
    return [...(isNew ? [heading, ""] : []), meetingLine(meeting)];
  });
}

function meetingLine(meeting: ExportedRow): string {
  const { startedAt = 0, timezone, title, elapsed = 0, summary, below } = meeting;
  const link = [...below.split(sep), "Minutes.md"].map(encodeURIComponent).join("/");
  const tags = (summary?.tags ?? []).slice(0, 4).map((tag) => `\`#${hyphened(tag)}\``);
  return [
    `- **${localDay(startedAt, timezone)} ${localTime(startedAt, timezone)}** · [${title}](${link}) · ${dur(elapsed)}`,
    summary?.summary && ` — ${summary.summary}`,
    tags.length > 0 && `  ${tags.join(" ")}`,
  ]
    .filter(Boolean)
    .join("");
}
