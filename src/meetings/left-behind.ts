import { existsSync } from "node:fs";
import { access } from "node:fs/promises";
import { dirname } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import type { Timer } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import { singleFlight } from "../base/single-flight.ts";
import { ownFolder, rootOf } from "../minutes/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { tidyExport } from "./remove.ts";

/** All that is kept of a deleted meeting: where its note lies, or its folder for people. */
type Left = Pick<MeetingRecord, "id"> & Partial<Pick<MeetingRecord, "startedAt" | "vaultNote" | "exportDir">>;

const AGAIN_MS = 60_000;

/**
 * A meeting may be deleted while a drive with copies of it is away, or another program holds them. What a vault
 * derives from its notes would bring the meeting back: they go as soon as they can be reached, also in a later run.
 */
export function createLeftBehind(store: Meetings) {
  const { root, clock, trash } = store.options;
  const file = `${root}-left-behind.json`;
  const saved = readJson(file);
  let left = (Array.isArray(saved) ? saved : []).filter(isRecord) as Left[];
  let timer: Timer | undefined;

  function keep(next: Left[]): void {
    if (next.length !== left.length) attempt(() => atomicWrite(file, JSON.stringify(next)));
    left = next;
    if (left.length > 0) timer ??= clock.setInterval(() => void removeAgain(), AGAIN_MS);
    else stop();
  }

  function stop(): void {
    clock.clearInterval(timer);
    timer = undefined;
  }

  const removeAgain = singleFlight(async () => {
    for (const one of left) {
      // Somebody may have taken the meeting back out of the Trash.
      if (!store.isDeleted(one.id)) continue;
      const isGone = one.vaultNote ? removesNote(one) : await removesFolder(one).catch(() => false);
      if (isGone) keep(left.filter((other) => other !== one));
    }
  });

  const removesNote = (note: Left) => attempt(() => store.vault.vaultRemove?.(note)) !== undefined;

  async function removesFolder(one: Left): Promise<boolean> {
    // A network drive may take its time to say that it is away: nobody waits for that.
    await access(placeOf(one.exportDir));
    const folder = ownFolder(one);
    if (!folder) return true;
    if (!trash) return false;
    await trash(folder);
    tidyExport(store, folder);
    return true;
  }

  keep(left);
  return {
    removeNote({ id, vaultNote }: MeetingRecord): void {
      if (vaultNote && !removesNote({ id, vaultNote })) keep([...left, { id, vaultNote }]);
    },
    /** The folder of a deleted meeting wasn't found. Where all around it is there, somebody has taken it away. */
    missFolder({ id, startedAt, exportDir }: MeetingRecord): void {
      if (exportDir && !existsSync(placeOf(exportDir))) keep([...left, { id, startedAt, exportDir }]);
    },
    stop,
  };
}

const placeOf = (folder = ""): string => rootOf(folder) ?? dirname(folder);
