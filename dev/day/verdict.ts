import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { numbersIn, tornIn } from "../speech/numbers.ts";
import type { Notice } from "./application.ts";
import { checkNotices, type Moment } from "./notices.ts";
import { compare, type Microphone } from "./numbers-said.ts";

/** A meeting as the application tells of it. */
export type Status = { id: string; status: string; exportDir?: string; hasMinutes: boolean; error?: string };
/** A meeting as it really was. */
export type RecordedMeeting = { id: string; microphones: Microphone[] };
/** For how many seconds one run of the application recorded, and how many of them it heard. */
export type RecordedTime = { passed: number; recorded: number };

type Day = {
  meetings: RecordedMeeting[];
  times: RecordedTime[];
  stand: Status[];
  notices: Notice[];
  moments: Moment[];
  /** This computer had more to do than it could. */
  wasBusy: boolean;
  clock(at: number): string;
  say(line: string): void;
};

/** So much of what is said a busy computer may lose. */
const MOST_LOST = 0.02;

const WORDS = {
  missing: "lacks what was said",
  torn: "lacks a part of what was said",
  twice: "has twice",
  outOfOrder: "has out of order",
  unsaid: "holds what was said while nothing should have been recorded",
};

/** What was lost, stands there twice or was told although it wasn't so; an empty list is a good day. */
export function faultsOf({ meetings, times, stand, notices, moments, wasBusy, clock, say }: Day): string[] {
  const faults = stand
    .filter(({ status, hasMinutes }) => status !== "done" || !hasMinutes)
    .map(({ id, status, error }) => `${id} has no minutes after three minutes: ${status} ${error ?? ""}`);
  const passed = times.reduce((sum, time) => sum + time.passed, 0);
  const lost = times.reduce((sum, time) => sum + time.passed - time.recorded, 0);
  const loss = `${lost.toFixed(1)} of ${passed.toFixed()} seconds never reached the recorder`;
  if (lost > MOST_LOST * passed) faults.push(loss);
  else say(`        ${loss}`);
  const torn: string[] = [];
  let [said, parts] = [0, 0];
  for (const { id, microphones } of meetings) {
    const exportDir = stand.find((one) => one.id === id)?.exportDir;
    const file = exportDir && join(exportDir, "Transcript.md");
    const transcript = file && existsSync(file) ? readFileSync(file, "utf8") : "";
    const heard = numbersIn(transcript);
    say(`        ${id}: ${heard.length} numbers in the transcript`);
    const found = compare(microphones, heard, tornIn(transcript));
    for (const [what, numbers] of Object.entries(found)) {
      if (numbers.length === 0) continue;
      const fault = `${id} ${WORDS[what as keyof typeof found]}: ${numbers.join(", ")}`;
      (what === "torn" ? torn : faults).push(fault);
    }
    said += heard.length;
    parts += found.torn.length;
  }
  if (wasBusy && parts <= MOST_LOST * said)
    for (const fault of torn) say(`        ${fault}; this computer was too busy to hear everything`);
  else faults.push(...torn);
  if (stand.length !== meetings.length)
    faults.push(`${stand.length} meetings stand where ${meetings.length} were`);
  return [...faults, ...checkNotices(notices, moments).map(({ at, why }) => `${clock(at)} ${why}`)];
}
