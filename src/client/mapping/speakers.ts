import { isRecord } from "../../base/is-record.ts";
import { oneOf } from "../../base/one-of.ts";
import type { MeetingRecord, Segment, Speaker, SpeakersState } from "../../record/index.ts";
import { isKey } from "../../words/speakers.ts";
import type { Meeting, TranscriptGroup } from "../api/meeting-shapes.ts";
import { atLeast0, records, seqOf, str } from "./field-rules.ts";
import { pauseOf } from "./segment-body.ts";

const SPEAKER_STATES = ["none", "uploading", "processing", "done", "failed"] as const;
/** More lines than any meeting has. */
const MAX_SERVER_LINES = 6000;

export const speakerKey = (value: unknown): string | null => (isKey(value) ? value : null);

/** Undefined when the server says nothing of speakers, as older ones do: the record then keeps what it has. */
export function speakersOf(
  meeting: Pick<Meeting, "speakers" | "speakersState">,
): { state: NonNullable<SpeakersState["state"]>; list: Speaker[] } | undefined {
  const given: Record<string, unknown> = isRecord(meeting) ? meeting : {};
  if (!given.speakersState && !Array.isArray(given.speakers)) return undefined;
  const list = new Map<string, Speaker>();
  for (const { key, name, auto } of records(given.speakers).slice(0, 200)) {
    if (!isKey(key) || list.has(key)) continue;
    const known = str(name, 60).trim();
    list.set(key, { key, ...(known && { name: known, ...(auto === true && { auto }) }) });
  }
  const state = oneOf(SPEAKER_STATES, given.speakersState) ?? (list.size > 0 ? "done" : "none");
  return { state, list: [...list.values()] };
}

/** The transcript as the server labelled it, as pieces; undefined when nobody says anything in it. */
function serverTranscriptOf(groups: readonly TranscriptGroup[] | undefined): SpeakersState["transcript"] {
  let left = MAX_SERVER_LINES;
  const pieces = numbered(groups)
    .sort((a, b) => a.seq - b.seq)
    .flatMap((group): Partial<Segment>[] => {
      const t0 = atLeast0(group.t0);
      if (isRecord(group.pause)) return [{ t0, pause: pauseOf(group.pause) }];
      const lines = records(group.lines)
        .map((line) => ({ t: atLeast0(line.t), text: str(line.text, 2000).trim(), ...labelOf(line) }))
        .filter(({ text }) => text)
        .slice(0, left);
      left -= lines.length;
      return lines.length > 0 ? [{ t0, lines }] : [];
    });
  // What reads these pieces looks at nothing else: they have neither sound nor a state.
  return left < MAX_SERVER_LINES ? (pieces as Segment[]) : undefined;
}

/** Says for each line of the record who spoke it, as far as the server knows. Answers for how many it does. */
export function applyLineSpeakers(
  record: Pick<MeetingRecord, "segments">,
  groups: readonly TranscriptGroup[] | undefined,
): number {
  const bySeq = new Map(numbered(groups).map(({ seq, lines }) => [seq, lines]));
  let labelled = 0;
  for (const [position, piece] of record.segments.entries()) {
    if (!Array.isArray(piece?.lines)) continue;
    const theirs = records(bySeq.get(seqOf(piece, position)));
    for (const [i, line] of piece.lines.entries()) {
      if (!isRecord(line)) continue;
      const same = theirs.length === piece.lines.length ? theirs[i] : nearest(theirs, line.t);
      delete line.sp;
      Object.assign(line, same && labelOf(same));
      if (line.sp) labelled++;
    }
  }
  return labelled;
}

/** Keeps the server's transcript once its speakers are final: its pieces no longer match the record's own. */
export function applyServerTranscript(
  record: Pick<MeetingRecord, "speakers">,
  groups: readonly TranscriptGroup[] | undefined,
): boolean {
  if (record.speakers?.state !== "done") return false;
  const { transcript: _, ...speakers } = record.speakers;
  const transcript = serverTranscriptOf(groups);
  record.speakers = { ...speakers, ...(transcript && { transcript }) };
  return transcript !== undefined;
}

type Numbered = Record<string, unknown> & { seq: number };

function numbered(groups: unknown): Numbered[] {
  return records(groups).filter((group): group is Numbered => Number.isInteger(group.seq));
}

function labelOf({ speaker }: Record<string, unknown>): { sp?: string } {
  return isKey(speaker) ? { sp: speaker } : {};
}

function nearest(lines: Record<string, unknown>[], t: number): Record<string, unknown> | undefined {
  const distance = (line: Record<string, unknown>) => Math.abs(atLeast0(line.t) - t);
  return lines.reduce<Record<string, unknown> | undefined>(
    (best, line) => (best && distance(best) <= distance(line) ? best : line),
    undefined,
  );
}
