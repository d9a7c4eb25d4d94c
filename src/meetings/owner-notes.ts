import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import { isRecord } from "../base/is-record.ts";
import { type MeetingRecord, piecesOf, transcriptText } from "../record/index.ts";
import { askBridge } from "../speech/index.ts";
import type { Meetings } from "./meetings.ts";

/**
 * The transcripts' notes in OpenWhispr, the owner's dictation application: what the owner corrects there gets into the
 * minutes. No release has them. Both functions fail when the application isn't there.
 */
export type OwnerNotes = {
  /** Makes sure that the meeting has a note; answers its id. */
  pushMeeting(meeting: MeetingRecord, transcript: string): Promise<string>;
  /** The note's text; empty when it has none. */
  readTranscript(id: string): Promise<string>;
};

/** The minutes wait for it, so it counts for all requests together. */
const PATIENCE_MS = 15_000;
/** A shorter note was emptied, or never filled. */
const LEAST_TEXT = 20;

export function createOwnerNotes({ home, env }: { home: string; env: NodeJS.ProcessEnv }): OwnerNotes {
  const folderName = env.QUORVEL_OW_FOLDER || "Meetings";

  async function call(signal: AbortSignal, path: string, body?: unknown): Promise<unknown> {
    const { ok, status, text } = await askBridge(home, {
      method: body === undefined ? "GET" : "POST",
      path: `/v1/${path}`,
      body,
      signal,
    });
    const answer = attempt(() => JSON.parse(text));
    const { data, error } = isRecord(answer) ? answer : {};
    if (!ok) throw new Error(String((isRecord(error) && error.message) || `OpenWhispr bridge ${status}`));
    return data;
  }

  const readNote = (signal: AbortSignal, id: string) => call(signal, `notes/${encodeURIComponent(id)}`);
  const idIn = (data: unknown): string => {
    if (isRecord(data) && ["string", "number"].includes(typeof data.id)) return String(data.id);
    throw new Error("OpenWhispr gave no id");
  };

  async function folderId(signal: AbortSignal): Promise<unknown> {
    const folders = await call(signal, "folders/list");
    const folder = (Array.isArray(folders) ? folders : []).find((one) => one?.name === folderName);
    const made = folder ?? (await call(signal, "folders/create", { name: folderName }));
    return isRecord(made) ? (made.id ?? null) : null;
  }

  return {
    async pushMeeting({ owNoteId, title, elapsed }, transcript) {
      const signal = AbortSignal.timeout(PATIENCE_MS);
      if (owNoteId && (await readNote(signal, owNoteId).catch(() => undefined))) return owNoteId;
      const note = {
        title: title || "Meeting",
        content: transcript,
        note_type: "meeting",
        audio_duration_seconds: Math.round(elapsed),
        // Without its folder the note still serves.
        folder_id: await folderId(signal).catch(() => null),
      };
      return idIn(await call(signal, "notes/create", note));
    },
    async readTranscript(id) {
      const note = await readNote(AbortSignal.timeout(PATIENCE_MS), id);
      return isRecord(note) && typeof note.content === "string" ? note.content : "";
    },
  };
}

const heardPieces = (meeting: MeetingRecord): number =>
  piecesOf(meeting).filter(({ lines }) => lines.length > 0).length;

/** Keeps the transcript as a note, if the owner has notes. */
export async function keepNote(store: Meetings, meeting: MeetingRecord): Promise<void> {
  const notes = store.options.owner?.notes;
  if (!notes) return;
  const pieces = heardPieces(meeting);
  try {
    const id = await notes.pushMeeting(meeting, transcriptText(meeting));
    if (id === meeting.owNoteId) return;
    meeting.owNoteId = id;
    meeting.owNotePieces = pieces;
    store.saveQuietly(meeting);
  } catch (error) {
    store.options.log({ ev: "ow-note-failed", id: meeting.id, error: faultOf(error, 120) });
  }
}

/** The transcript with the owner's corrections. A note that lacks pieces heard since it was made doesn't count. */
export async function correctedText(store: Meetings, meeting: MeetingRecord): Promise<string> {
  const transcript = transcriptText(meeting);
  const notes = store.options.owner?.notes;
  if (!notes || !meeting.owNoteId || meeting.owNotePieces !== heardPieces(meeting)) return transcript;
  try {
    const text = (await notes.readTranscript(meeting.owNoteId)).trim();
    return text.length >= LEAST_TEXT ? text : transcript;
  } catch (error) {
    store.options.log({ ev: "ow-note-read-failed", id: meeting.id, error: faultOf(error, 120) });
    return transcript;
  }
}
