import { mkdirSync, readdirSync, readlinkSync, rmdirSync, symlinkSync, unlinkSync } from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import { attempt } from "../base/attempt.ts";
import { localDay } from "../base/local-time.ts";
import type { MeetingRecord } from "../record/index.ts";
import { sanitize } from "./layout.ts";
import { textOf } from "./model-text.ts";

const FOLDERS = ["By Topic", "By Project"];

/** The links that a root's shortcut folders should hold, each with where it points. */
export function shortcutsOf(
  root: string,
  meetings: MeetingRecord[],
  withProjects: boolean,
): Map<string, string> {
  const links = new Map<string, string>();
  for (const { exportDir, startedAt, summary, context } of meetings) {
    const groups = (summary?.tags ?? []).map((tag) => join("By Topic", sanitize(textOf(tag))));
    if (withProjects && context?.project) groups.push(join("By Project", sanitize(context.project)));
    for (const group of groups) {
      const name = basename(exportDir!);
      const link = join(root, group, name);
      const target = relative(dirname(link), exportDir!);
      // In the flat layout a daily meeting's folder has the same name every day.
      const taken = links.has(link) && links.get(link) !== target;
      links.set(taken ? join(root, group, `${localDay(startedAt)} ${name}`) : link, target);
    }
  }
  return links;
}

/**
 * Makes the shortcut folders hold these links and no other. What people put there stays. Each failure costs one
 * link: some systems refuse them all.
 */
export function writeShortcuts(root: string, wanted: ReadonlyMap<string, string>): void {
  const there = new Set<string>();
  for (const folder of FOLDERS.map((name) => join(root, name))) {
    for (const group of foldersIn(folder)) {
      let kept = 0;
      for (const link of linksIn(group)) {
        if (wanted.get(link) !== targetOf(link)) attempt(() => unlinkSync(link));
        else {
          there.add(link);
          kept++;
        }
      }
      if (kept === 0) attempt(() => rmdirSync(group));
    }
    attempt(() => rmdirSync(folder));
  }
  for (const [link, target] of wanted) {
    if (there.has(link)) continue;
    attempt(() => {
      mkdirSync(dirname(link), { recursive: true });
      symlinkSync(target, link, "dir");
    });
  }
}

const foldersIn = (folder: string) => entriesOf(folder, (entry) => entry.isDirectory());
const linksIn = (folder: string) => entriesOf(folder, (entry) => entry.isSymbolicLink());

type Entry = { name: string; isDirectory(): boolean; isSymbolicLink(): boolean };

function entriesOf(folder: string, fits: (entry: Entry) => boolean): string[] {
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  return entries.filter(fits).map((entry) => join(folder, entry.name));
}

const targetOf = (link: string) => attempt(() => readlinkSync(link));
