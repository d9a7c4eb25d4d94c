import { rmSync, statSync, utimesSync } from "node:fs";
import { attempt } from "../../base/attempt.ts";
import { inSteps } from "../../base/steps.ts";
import type { Meetings } from "../../meetings/index.ts";
import { filesOf, toM4a } from "../../recorder/index.ts";

/** A whole recording that the server has not got yet. */
export type WaitingRecording = { id: string; file: string; bytes: number; changedAt: number };

export type RecordingStore = Pick<Meetings, "ids" | "dir" | "load" | "cur">;

const KEEP_MS = 72 * 60 * 60 * 1000;

/** A recording that could not be sent for three days is given up: its minutes stay without speakers. */
export const isExpired = ({ changedAt }: Pick<WaitingRecording, "changedAt">, now: number): boolean =>
  now - changedAt > KEEP_MS;

/**
 * The whole recordings that wait, the oldest first. The disk is the only queue: a run that was killed leaves
 * nothing to make good but the stream of a meeting that was finished without being gone on with.
 */
export async function waitingRecordings(
  store: RecordingStore,
  now: number,
  onExpired: () => void,
): Promise<WaitingRecording[]> {
  function waiting(id: string): WaitingRecording | undefined {
    const files = attempt(() => filesOf(store.dir(id)));
    const made = files && fileOf(id, files.m4a);
    if (!files || made) return made;
    const stream = fileOf(id, files.aac);
    if (!stream || store.cur?.id === id) return undefined;
    if (isExpired(stream, now)) {
      remove(files.aac);
      onExpired();
      return undefined;
    }
    if (attempt(() => store.load(id))?.status !== "done") return undefined;
    finishFile(files, stream.changedAt);
    return fileOf(id, files.m4a);
  }
  const found: WaitingRecording[] = [];
  await inSteps(attempt(() => store.ids()) ?? [], (id) => {
    const recording = waiting(id);
    if (recording) found.push(recording);
  });
  return found.sort((a, b) => a.changedAt - b.changedAt);
}

function finishFile({ aac, m4a }: ReturnType<typeof filesOf>, changedAt: number): void {
  const made = toM4a(aac, m4a);
  // The days that it may wait count from the end of the recording.
  if (made.ok) attempt(() => utimesSync(m4a, changedAt / 1000, changedAt / 1000));
  if (made.ok || made.code === "empty") remove(aac);
}

function fileOf(id: string, file: string): WaitingRecording | undefined {
  // Most meetings have none: an error for each would cost more than all else here.
  const stat = attempt(() => statSync(file, { throwIfNoEntry: false }));
  return stat && { id, file, bytes: stat.size, changedAt: stat.mtimeMs };
}

export function remove(file: string): void {
  attempt(() => rmSync(file, { force: true }));
}
