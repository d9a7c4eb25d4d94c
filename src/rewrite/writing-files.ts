import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { DEFAULT_INSTRUCTION, INSTRUCTION_CAP } from "./prompt.ts";

/** The person's own three files for rewrites, read afresh at each one, so that an edit counts at the next. */
export type WritingFiles = { instruction: string; style: string; settings: string };

export const writingFilesIn = (dataDir: string): WritingFiles => ({
  instruction: join(dataDir, "writing-instruction.md"),
  style: join(dataDir, "writing-style.md"),
  settings: join(dataDir, "writing.json"),
});

/** Describes no style yet: what stands in a comment never reaches a model. */
export const STYLE_TEMPLATE = `# General
<!-- Describe how you write, for example: "Short sentences. Formal Arabic with clients, plain English with colleagues. No exclamation marks." You can also paste a whole style profile here. -->
`;

/** Undefined for a file that is missing or can't be read. */
export const textOf = (file: string): string | undefined => attempt(() => readFileSync(file, "utf8"));

/** Makes a file that isn't there; one that is there stays as it is, whatever it holds. */
export function makeMissing(file: string, text: string): void {
  attempt(() => writeFileSync(file, text, { mode: 0o600, flag: "wx" }));
}

export const makeInstruction = (file: string): void => makeMissing(file, `${DEFAULT_INSTRUCTION}\n`);

export function readInstruction(file: string): string {
  makeInstruction(file);
  return textOf(file)?.trim().slice(0, INSTRUCTION_CAP) || DEFAULT_INSTRUCTION;
}

/**
 * Puts the default instruction back, and keeps the person's own in a file beside it. A second press leaves that file alone.
 * Answers whether there is one.
 */
export function resetInstruction(file: string): boolean {
  const kept = `${file}.before-reset`;
  // If the person's instruction can't be read, this fails, and the file stays as it is.
  const own = existsSync(file) ? readFileSync(file, "utf8") : "";
  if (own.trim() && own.trim() !== DEFAULT_INSTRUCTION) atomicWrite(kept, own, { mode: 0o600 });
  atomicWrite(file, `${DEFAULT_INSTRUCTION}\n`, { mode: 0o600 });
  return textOf(kept) !== undefined;
}
