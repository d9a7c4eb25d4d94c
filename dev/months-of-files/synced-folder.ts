import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname, join, parse, relative } from "node:path";

/** What the service does with a file that has changed in two places since it last looked. */
export type Policy = "keeps both" | "keeps the later";

type Version = { digest: string; bytes: Buffer; changedAt: number };

/** A text that the service dropped, since another place had a later one, which it kept. */
export type Dropped = { path: string; text: string; kept: string };

/** A service that syncs one folder among several computers, whenever it is told to. */
export function playSyncedFolder(policy: Policy) {
  const cloud = new Map<string, Version>();
  const dropped: Dropped[] = [];
  let copies = 0;

  /** One computer's copy of the folder. */
  function place(root: string, owner: string) {
    mkdirSync(root, { recursive: true });
    /** Each file as it was here and there when both were last alike. */
    const known = new Map<string, string>();
    // An earlier life has ended with everything synced.
    for (const [path, version] of filesBelow(root)) {
      known.set(path, version.digest);
      if (!cloud.has(path)) cloud.set(path, version);
    }

    /** `comes` tells which files arrive this time: large folders come in parts. */
    function sync(comes: (path: string) => boolean = () => true): void {
      const here = filesBelow(root);
      for (const path of new Set([...here.keys(), ...cloud.keys(), ...known.keys()])) {
        if (!comes(path)) continue;
        const [own, others] = [here.get(path), cloud.get(path)];
        const before = known.get(path);
        if (own?.digest !== others?.digest) {
          if (own?.digest === before) take(path, others);
          else if (others?.digest === before) give(path, own);
          else if (!own) take(path, others);
          else if (!others) give(path, own);
          else settle(path, own, others);
        }
        const now = cloud.get(path)?.digest;
        if (now) known.set(path, now);
        else known.delete(path);
      }
      removeEmpty(root);
    }

    function settle(path: string, own: Version, others: Version): void {
      if (policy === "keeps the later") {
        const isOurs = own.changedAt >= others.changedAt;
        const [text, kept] = (isOurs ? [others, own] : [own, others]).map(({ bytes }) => bytes.toString());
        dropped.push({ path, text: text!, kept: kept! });
        if (isOurs) give(path, own);
        else take(path, others);
        return;
      }
      const { dir, name, ext } = parse(path);
      const copy = join(dir, `${name} (${owner}'s conflicted copy ${++copies})${ext}`);
      write(copy, own);
      give(copy, own);
      known.set(copy, own.digest);
      take(path, others);
    }

    function give(path: string, own: Version | undefined): void {
      if (own) cloud.set(path, own);
      else cloud.delete(path);
    }

    function take(path: string, others: Version | undefined): void {
      if (others) write(path, others);
      else rmSync(join(root, path), { force: true });
    }

    function write(path: string, { bytes, changedAt }: Version): void {
      const file = join(root, path);
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, bytes);
      utimesSync(file, new Date(), new Date(changedAt));
    }

    /** A played day takes less than a second: what was written since `from` is dated as of that day. */
    function date(from: number, playedFrom: number): void {
      const now = Date.now();
      for (const [path, { changedAt }] of filesBelow(root))
        if (changedAt >= from && changedAt <= now)
          utimesSync(join(root, path), new Date(), new Date(playedFrom + changedAt - from));
    }

    return { root, sync, date };
  }

  return { place, dropped };
}

export type Place = ReturnType<ReturnType<typeof playSyncedFolder>["place"]>;

/** Links stay on the computer that made them. */
function filesBelow(root: string): Map<string, Version> {
  const found = new Map<string, Version>();
  const look = (folder: string) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const file = join(folder, entry.name);
      if (entry.isDirectory()) look(file);
      if (!entry.isFile()) continue;
      const bytes = readFileSync(file);
      const digest = createHash("sha1").update(bytes).digest("hex");
      found.set(relative(root, file), { digest, bytes, changedAt: statSync(file).mtimeMs });
    }
  };
  if (existsSync(root)) look(root);
  return found;
}

function removeEmpty(folder: string): void {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (!entry.isDirectory()) continue;
    const below = join(folder, entry.name);
    removeEmpty(below);
    if (readdirSync(below).length === 0) rmdirSync(below);
  }
}
