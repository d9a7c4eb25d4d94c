import {
  boolean,
  listOf,
  moment,
  number,
  oneOf,
  orNull,
  readAs,
  recordOf,
  type Shape,
  type Shaped,
  string,
  tableOf,
  unknown,
  vital,
} from "../base/shapes.ts";
import { LIVE_VIEW, SERVER_LINK, SPEAKERS_STATE } from "./account-copy.ts";
import { FOLLOWUP_CARD } from "./followup-card.ts";
import { LIVE_CARD_STATE } from "./live-card-state.ts";
import { LINK_ANSWER, LINK_QUESTION } from "./meeting-links.ts";
import { SUMMARY } from "./meeting-summary.ts";
import { PAUSE_REASON, PIECE, type Segment } from "./piece.ts";
import { WORK_CONTEXT } from "./work-context.ts";

/** The first is a blank record's. */
export const STATUSES = [
  "done",
  "recording",
  "transcribing",
  "summarizing",
  "error",
  "waiting",
  "interrupted",
] as const;
export type MeetingStatus = (typeof STATUSES)[number];

/**
 * Why a meeting's minutes are held back: nobody knows to which organisation the meeting belongs ("context"), its owner has
 * yet to say whether that one's minutes may be written in the cloud ("cloud"), or they may not ("local").
 */
export type GateVerdict = Shaped<typeof GATE_VERDICT>;
export const GATE_VERDICT = oneOf("context", "cloud", "local");

/**
 * The files in a meeting's folder are older than its record: the meeting runs, an export is under way, or a disk refused it.
 * "changes": they were whole once. As long as their folder is gone, deleted or moved by the person, changes wait.
 */
export const EXPORT_DUE = oneOf(true, "changes");

/** The minutes are asked for again once the connection is back: `n` tries have failed, the last one at `at`. */
export const FINISH_RETRY = recordOf({ code: string, n: number, at: number });

/** The meeting's note in the owner's vaults: the vault's folder name, and the note's file name. */
export interface VaultNote extends Shaped<typeof VAULT_NOTE> {}
const VAULT_NOTE = recordOf({ vault: vital(string), file: vital(string) });

export interface CallSource extends Shaped<typeof CALL_SOURCE> {}
const CALL_SOURCE = recordOf({}, { app: string, short: string, bundle: string, surface: string });

/** How the meeting started. Call detection adds its facts. */
export interface DetectRecord extends Shaped<typeof DETECT_RECORD> {}
const DETECT_RECORD = recordOf(
  { auto: boolean },
  { app: string, bundle: string, startedAt: number, source: CALL_SOURCE, endedBy: string },
);

/** Free space when the recording started, and the pieces that reached no disk. */
export interface StorageInfo extends Shaped<typeof STORAGE_INFO> {}
const STORAGE_INFO = recordOf({}, { disk: string, lowAtStart: boolean, full: boolean, notSaved: number });

/** An open pause: `since` on the wall clock, `at` in recorded seconds; `keep`: a personal call's end doesn't resume it. */
export interface PauseState extends Shaped<typeof PAUSE_STATE> {}
const PAUSE_STATE = recordOf(
  { reason: PAUSE_REASON, since: number, at: number, keep: boolean },
  { app: string },
);

/** The microphone is lost. `red`: it stays away, and the person was told. */
const AUDIO_STOPPED = recordOf({ reason: string, since: number, at: number }, { red: boolean });

/** What the room's level tells, in whole numbers: counts of seconds, and decibels. Never sound. */
export interface MicEvidence extends Shaped<typeof MIC_EVIDENCE> {}
const MIC_EVIDENCE = recordOf(
  {},
  { seconds: number, activeS: number, quietS: number, floorDb: number, levelDb: number, peakDb: number },
);

/** `endSec` is the recorded second at which the last words ended. */
const SILENCE_SNAPSHOT = recordOf({
  asking: oneOf(true),
  deadline: number,
  lastSpeechAt: number,
  endSec: number,
  hint: string,
  lang: oneOf("en", "ar"),
});

/** The silence check ended the meeting: by itself (`auto`), or by the person's answer. */
const SILENCE_END = recordOf(
  { auto: boolean, endSec: number, lang: oneOf("en", "ar") },
  {
    at: number,
    /** The line on the minutes after an automatic end. */
    hint: string,
    /** The application had ended while the question was up. */
    relaunch: oneOf(true),
  },
);

/** The list may have holes. */
const PIECE_OR_HOLE: Shape<Segment | null | undefined> = orNull(PIECE);

/**
 * One meeting, as `meeting.json` keeps it. The record is one shared object: code that changes it asks the store
 * to save it. Fields that this version doesn't know are kept through load and save.
 */
export interface MeetingRecord extends Shaped<typeof MEETING_RECORD> {}
const MEETING_RECORD = recordOf(
  {
    /** The start time, which is also the folder's name: ids sort in time order. */
    id: string,
    title: string,
    /** The local start date in English long form. */
    date: string,
    startedAt: moment,
    /** Recorded seconds; paused time is not counted. */
    elapsed: number,
    status: oneOf(...STATUSES),
    /** Whether system audio is captured beside the microphone; null until the recorder has said so. */
    sys: orNull(boolean),
    sysError: string,
    /** Pieces and pauses, each at the position of its index. */
    segments: listOf(PIECE_OR_HOLE),
    lang: string,
    summary: orNull(SUMMARY),
    error: string,
    words: number,
    /** The recorder's last piece has arrived. A record that doesn't say is of a finished meeting. */
    lastSeg: oneOf(true, false),
    detect: DETECT_RECORD,
  },
  {
    /** Absent from a meeting of before work contexts. */
    context: orNull(WORK_CONTEXT),
    followup: FOLLOWUP_CARD,
    /** System audio was captured at some time, whatever `sys` says by now. */
    hadSys: boolean,

    exportDir: string,
    exportDue: EXPORT_DUE,
    /**
     * The files that this computer has written in `exportDir`, each with two digests: of the text that it wrote last, and of
     * the one that this replaced. A computer without this list only reads the folder, unless it recorded the meeting.
     */
    written: tableOf(listOf(string)),
    /**
     * Set when the person changes a meeting that they opened from a colleague's folder: from then on it is a meeting of its
     * own, with its own folder.
     */
    copy: string,
    vaultNote: VAULT_NOTE,
    audio: string,
    /** The transcript's note in the owner's dictation application, and how many pieces had a text when it was made. */
    owNoteId: string,
    owNotePieces: number,
    pending: GATE_VERDICT,
    errorCode: string,
    /** Which action items are done, by their position. */
    todo: tableOf(boolean),
    linkAsk: recordOf({ asks: listOf(LINK_QUESTION) }),
    /** The owner's answers, by the earlier meeting's id. */
    memoryLinks: tableOf(LINK_ANSWER),
    /** Thrown away while current: every later step passes it by. */
    dropped: oneOf(true),
    storage: STORAGE_INFO,

    paused: PAUSE_STATE,
    resuming: boolean,
    pauses: number,
    pausedSeconds: number,
    audioStopped: AUDIO_STOPPED,
    stoppedAfterRelaunch: recordOf({ at: number }),
    mic: MIC_EVIDENCE,
    /** Present while the question after a long silence is up. */
    silence: SILENCE_SNAPSHOT,
    silenceEnd: SILENCE_END,
    silentStopped: boolean,
    silentSkipped: boolean,
    guestStopped: boolean,
    /** The recorded second at which a call ended, and what told so. What was recorded later isn't in the minutes. */
    callEnd: recordOf({ atS: number, signal: string }),
    /** What the live cards remember from pass to pass. It quotes earlier meetings: it never leaves this computer. */
    live5: LIVE_CARD_STATE,

    server: SERVER_LINK,
    live: LIVE_VIEW,
    speakers: SPEAKERS_STATE,
    /** What the account's other devices and the window ask the person to settle. */
    needsAction: listOf(tableOf(unknown)),
    /** The interest through which the server picks follow-ups; null: the owner's own blend. */
    viewAs: orNull(string),
    /** Where the person was: the dates in the meeting's files stay, whatever zone the computer is in later. */
    timezone: string,
    /** The sound came as a file. */
    imported: boolean,
    finishRetry: FINISH_RETRY,
    recovered: boolean,
    /** Set while a change that comes from the account is written: nobody is told of it. */
    quiet: boolean,
    /** The record only stands for a copy that the account keeps. */
    remote: boolean,
    /** The meeting was recorded elsewhere and copied from the account. */
    fromServer: oneOf(true),
    /** When that copy came, as long as another computer may still bring the meeting's folder. */
    arrivedAt: number,
    /** Set when an interrupted meeting went on recording. */
    recovery: recordOf({ continuedAt: number }),
  },
);

/** The record that a file holds, as its type says. Undefined for a file that holds none. */
export function readMeeting(stored: unknown): MeetingRecord | undefined {
  const record = readAs(stored, MEETING_RECORD);
  if (record?.server?.guest) {
    delete record.server.user;
    delete record.server.guest;
  }
  return record;
}

/** A finished meeting of which nothing is known. */
export const blankMeeting = (id: string): MeetingRecord => ({ ...MEETING_RECORD.blank(), id, context: null });

/** The meeting records, or is on its way to its minutes. */
export const isAtWork = (status: string | undefined): boolean =>
  status === "recording" || status === "transcribing" || status === "summarizing";

/** The meeting's end is still to come: it is at work, or its sound waits for the speech engine. */
export const isOpen = ({ status }: Pick<MeetingRecord, "status">): boolean =>
  isAtWork(status) || status === "waiting";
