import { BROKEN_TEXT } from "../words/missing-transcript.ts";

/**
 * The speech package's lines in the tray's menu, the settings and notices. The Arabic is found by the exact English text,
 * so every character stays.
 */
export const TEXT = {
  checking: "Checking the speech package…",
  downloading: (pct: number) => `Downloading speech package ${pct}%`,
  ready: "Speech package ready",
  missing: "The speech engine is missing from this copy of Kavo. Reinstall the app to get it back.",
  noSpace: (need: number) =>
    `Not enough free disk space for the speech package. Free up ${gigabytes(need)} and it downloads by itself.`,
  retrying: (pct: number, ms: number) =>
    `Speech package download paused at ${pct}%. Trying again in ${pause(ms)}.`,
  broken: (why: string) => BROKEN_TEXT.replace(" on this computer.", () => ` on this computer: ${why}.`),
};

function gigabytes(bytes: number): string {
  return `${(bytes / 1024 ** 3).toFixed(1).replace(/\.0$/, "")} GB`;
}

function pause(ms: number): string {
  const seconds = Math.round(ms / 1000);
  return seconds < 60 ? `${seconds} s` : `${Math.round(seconds / 60)} min`;
}

/** What Windows means by the exit codes of a program that never got going. */
const WINDOWS_CODES = new Map([
  [0xc0000135, "a file it needs is missing (a DLL; reinstalling Kavo puts it back)"],
  [0xc000007b, "one of its files is for the wrong kind of Windows (not 64-bit)"],
  [0xc0000005, "it crashed while starting"],
]);

/** Tells a person why the engine did not start, from the last error of the speech server. */
export function startFailure(lastError: unknown): string {
  const error = String(lastError ?? "");
  const code = /code (-?\d+|[A-Z]+)/.exec(error)?.[1];
  // Windows reports the same exit code as a negative number or as an unsigned one.
  const known = code && WINDOWS_CODES.get(Number(code) >>> 0);
  if (known) return known;
  // Where a shell watches the program, it answers for what it could not find or run.
  if (error.includes("ENOENT") || code === "127")
    return "the engine file is missing (reinstalling Kavo puts it back)";
  if (/EACCES|EPERM/.test(error) || code === "126")
    return "it is not allowed to run (security software may be blocking it)";
  if (error.includes("no answer in")) return "it started but never answered";
  return `it stopped while starting${code ? ` (code ${code})` : ""}`;
}
