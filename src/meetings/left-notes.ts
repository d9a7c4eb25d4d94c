import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import type { Timer } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** All that is kept of a deleted meeting: where its note lies. */
type Left = Pick<MeetingRecord, "id" | "vaultNote">;

const AGAIN_MS = 60_000;

/**
 * A meeting may be deleted while the drive of its vault is away, or its note is held by another program. What a vault
 * derives from its notes would bring the meeting back: the note goes as soon as it can be reached, also in a later run.
 */
export function createLeftNotes(store: Meetings) {
  const { root, clock } = store.options;
  const file = `${root}-left-notes.json`;
  const saved = readJson(file);
  let left = (Array.isArray(saved) ? saved : []).filter(isRecord) as Left[];
  let timer: Timer | undefined;

  function keep(next: Left[]): void {
    if (next.length !== left.length) attempt(() => atomicWrite(file, JSON.stringify(next)));
    left = next;
    if (left.length > 0) timer ??= clock.setInterval(removeAgain, AGAIN_MS);
    else stop();
  }

  function stop(): void {
    clock.clearInterval(timer);
    timer = undefined;
  }

  const stays = (note: Left) => attempt(() => store.vault.vaultRemove?.(note)) === undefined;

  /** Somebody may have taken a meeting back out of the Trash: its note is no longer to go. */
  const removeAgain = () => keep(left.filter((note) => !store.isDeleted(note.id) || stays(note)));

  keep(left);
  return {
    remove({ id, vaultNote }: MeetingRecord): void {
      if (vaultNote && stays({ id, vaultNote })) keep([...left, { id, vaultNote }]);
    },
    stop,
  };
}
