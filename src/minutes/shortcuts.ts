import { mkdirSync, readdirSync, readlinkSync, rmdirSync, symlinkSync, unlinkSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { errorCodeOf } from "../base/error-message.ts";
import { localDay } from "../base/local-time.ts";
import type { Steps } from "../base/steps.ts";
import { sanitize } from "./layout.ts";
import type { ExportedRow } from "./meeting-index.ts";

const FOLDERS = ["By Topic", "By Project"];

/**
 * The links to meetings that the folders By Topic and By Project should hold beside an index, by their path from there, each
 * with where it points.
 */
export function* shortcutsOf(meetings: ExportedRow[], withProjects: boolean): Steps<Shortcuts> {
  const links = new Map<string, string>();
  for (const { below, startedAt = 0, timezone, summary, project } of meetings) {
    const groups = (summary?.tags ?? []).map((tag) => join("By Topic", sanitize(tag)));
    if (withProjects && project) groups.push(join("By Project", sanitize(project)));
    const name = basename(below);
    const target = join("..", "..", below);
    for (const group of groups) {
      const link = join(group, name);
      // In the flat layout a daily meeting's folder has the same name every day.
      const isTaken = links.has(link) && links.get(link) !== target;
      links.set(isTaken ? join(group, `${localDay(startedAt, timezone)} ${name}`) : link, target);
    }
    yield;
  }
  return links;
}

export type Shortcuts = ReadonlyMap<string, string>;

/**
 * Makes the shortcut folders hold these links and no other. `known` is what the last call has left there; without it
 * they are read. What people put there stays.
 */
export function* writeShortcuts(root: string, wanted: Shortcuts, known?: Shortcuts): Steps {
  const there = known ?? (yield* linksIn(root));
  for (const [link, target] of there) {
    if (wanted.get(link) !== target) attempt(() => unlinkSync(join(root, link)));
    yield;
  }
  try {
    for (const [link, target] of wanted) {
      if (there.get(link) !== target) makeLink(join(root, link), target);
      yield;
    }
  } catch {
    // Windows refuses links to most people: none of the others would succeed.
  }
  const left = [...there.keys()].filter((link) => !wanted.has(link)).map(dirname);
  for (const group of known ? new Set(left) : groupsIn(root)) attempt(() => rmdirSync(join(root, group)));
  for (const folder of FOLDERS) attempt(() => rmdirSync(join(root, folder)));
}

function makeLink(path: string, target: string): void {
  attempt(() => mkdirSync(dirname(path), { recursive: true }));
  try {
    symlinkSync(target, path, "dir");
  } catch (error) {
    if (errorCodeOf(error) !== "EPERM") return;
    attempt(() => rmdirSync(dirname(path)));
    throw error;
  }
}

function* linksIn(root: string): Steps<Shortcuts> {
  const links = new Map<string, string>();
  for (const group of groupsIn(root))
    for (const name of namesIn(join(root, group), (entry) => entry.isSymbolicLink())) {
      const link = join(group, name);
      links.set(link, attempt(() => readlinkSync(join(root, link))) ?? "");
      yield;
    }
  return links;
}

const groupsIn = (root: string) =>
  FOLDERS.flatMap((folder) =>
    namesIn(join(root, folder), (entry) => entry.isDirectory()).map((name) => join(folder, name)),
  );

type Entry = { name: string; isDirectory(): boolean; isSymbolicLink(): boolean };

function namesIn(folder: string, fits: (entry: Entry) => boolean): string[] {
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  return entries.filter(fits).map(({ name }) => name);
}
