import type { LiveView, ServerLink, SpeakersState } from "./account-copy.ts";
import type { FollowupCard } from "./followup-card.ts";
import type { LiveCardState } from "./live-card-state.ts";
import type { LinkAnswer, LinkQuestion } from "./meeting-links.ts";
import type { TopicGraph } from "./topic-graph.ts";
import type { WorkContext } from "./work-context.ts";

/**
 * One meeting, as `meeting.json` keeps it. The record is one shared object: code that changes it asks the store
 * to save it. Fields that this version doesn't know are kept through load and save.
 */
export type MeetingRecord = {
  /** The start time, which is also the folder's name: ids sort in time order. */
  id: string;
  title: string;
  /** The local start date in English long form. */
  date: string;
  startedAt: number;
  /** Recorded seconds; paused time is not counted. */
  elapsed: number;
  status: MeetingStatus;
  /** Whether system audio is captured beside the microphone; null until the recorder has said so. */
  sys: boolean | null;
  sysError: string;
  /** System audio was captured at some time, whatever `sys` says by now. */
  hadSys?: boolean;
  /** Pieces and pauses, each at the position of its index; the list may have holes. */
  segments: (Segment | null | undefined)[];
  lang: string;
  summary: MeetingSummary | null;
  error: string;
  words: number;
  /** The recorder's last piece has arrived. */
  lastSeg: boolean;
  context: WorkContext | null;
  detect: DetectRecord;
  followup?: FollowupCard;

  exportDir?: string;
  /**
   * The files in `exportDir` are older than this record: the meeting runs, an export is under way, or a disk refused it.
   * "changes": they were whole once. As long as their folder is gone, deleted or moved by the person, changes wait.
   */
  exportDue?: true | "changes";
  /**
   * The files that this computer has written in `exportDir`, each with two digests: of the text that it wrote last, and of
   * the one that this replaced. A computer without this list only reads the folder, unless it recorded the meeting.
   */
  written?: Record<string, string[]>;
  /**
   * Set when the person changes a meeting that they opened from a colleague's folder: from then on it is a meeting of its
   * own, with its own folder.
   */
  copy?: string;
  vaultNote?: VaultNote;
  audio?: string;
  /** The transcript's note in the owner's dictation application, and how many pieces had a text when it was made. */
  owNoteId?: string;
  owNotePieces?: number;
  pending?: GateVerdict;
  errorCode?: string;
  /** Which action items are done, by their position. */
  todo?: Record<string, boolean>;
  linkAsk?: { asks: LinkQuestion[] };
  /** The owner's answers, by the earlier meeting's id. */
  memoryLinks?: Record<string, LinkAnswer>;
  /** Thrown away while current: every later step passes it by. */
  dropped?: true;
  storage?: StorageInfo;

  paused?: PauseState;
  resuming?: boolean;
  pauses?: number;
  pausedSeconds?: number;
  audioStopped?: AudioStopped;
  stoppedAfterRelaunch?: { at: number };
  mic?: MicEvidence;
  /** Present while the question after a long silence is up. */
  silence?: SilenceSnapshot;
  silenceEnd?: SilenceEnd;
  silentStopped?: boolean;
  silentSkipped?: boolean;
  guestStopped?: boolean;
  /** The recorded second at which a call ended, and what told so. What was recorded later isn't in the minutes. */
  callEnd?: { atS: number; signal: string };
  /** What the live cards remember from pass to pass. It quotes earlier meetings: it never leaves this computer. */
  live5?: LiveCardState;

  server?: ServerLink;
  live?: LiveView;
  speakers?: SpeakersState;
  /** What the account's other devices and the window ask the person to settle. */
  needsAction?: Record<string, unknown>[];
  /** The interest through which the server picks follow-ups; null: the owner's own blend. */
  viewAs?: string | null;
  /** Where the person was: the dates in the meeting's files stay, whatever zone the computer is in later. */
  timezone?: string;
  /** The sound came as a file. */
  imported?: boolean;
  finishRetry?: { code: string; n: number; at: number };
  recovered?: boolean;
  /** Set while a change that comes from the account is written: nobody is told of it. */
  quiet?: boolean;
  /** The record only stands for a copy that the account keeps. */
  remote?: boolean;
  /** The meeting was recorded elsewhere and copied from the account. */
  fromServer?: true;
  /** When that copy came, as long as another computer may still bring the meeting's folder. */
  arrivedAt?: number;
  /** Set when an interrupted meeting went on recording. */
  recovery?: { continuedAt: number };
};

export const STATUSES = [
  "recording",
  "transcribing",
  "summarizing",
  "done",
  "error",
  "waiting",
  "interrupted",
] as const;
export type MeetingStatus = (typeof STATUSES)[number];

/** The meeting records, or is on its way to its minutes. */
export const isAtWork = (status: string | undefined): boolean =>
  status === "recording" || status === "transcribing" || status === "summarizing";

/** The meeting's end is still to come: it is at work, or its sound waits for the speech engine. */
export const isOpen = ({ status }: Pick<MeetingRecord, "status">): boolean =>
  isAtWork(status) || status === "waiting";

/** The meeting's note in the owner's vaults: the vault's folder name, and the note's file name. */
export type VaultNote = { vault: string; file: string };

/**
 * Why a meeting's minutes are held back: nobody knows to which organisation the meeting belongs ("context"), its owner has
 * yet to say whether that one's minutes may be written in the cloud ("cloud"), or they may not ("local").
 */
export type GateVerdict = "context" | "cloud" | "local";

/** The recorder cuts a piece after this time at the latest, so the text of what is said may come that much later. */
export const LONGEST_PIECE_S = 12;

/** One audio piece: an utterance cut by the recorder. */
export type Segment = {
  i: number;
  /** Where the piece's WAV lies; null when no disk took it. */
  file: string | null;
  t0: number;
  dur: number;
  lines: TranscriptLine[];
  status: "pending" | "done" | "error" | "waiting";
  at: number;
  lang?: string;
  engine?: string;
  error?: string;
  waitFor?: "download" | "engine";
  /** How often the speech server died or hung at this piece. */
  lost?: number;
  /** The pass at the end of the meeting replaced the text. */
  final?: true;
  /** The server still has to read this piece's audio. */
  serverOwed?: true;
  afterCall?: boolean;
  afterCallLines?: TranscriptLine[];
  gen?: number;
  /** Set on a gap marker only. */
  pause?: GapPause;
};

/** A paused stretch, kept among the pieces: no file, no sound, one line in the transcript. */
export type GapMarker = Segment & { file: null; dur: 0; pause: GapPause };
export type GapPause = { seconds: number; reason: PauseReason };
export type PauseReason = "call" | "interruption" | "manual";

/** `t` is the recorded second; `sp` the speaker's key, once the server has told the voices apart. */
export type TranscriptLine = { t: number; text: string; sp?: string };

export type MeetingSummary = {
  title: string;
  topic: string;
  summary: string;
  attendees: string[];
  topics?: TopicBlock[];
  topicsDiscussed: string[];
  tags: string[];
  decisions: string[];
  /** Who took each decision: speakers' keys, in the order of `decisions`. */
  decisionsBy?: (string | null)[];
  actionItems: ActionItem[];
  risks: string[];
  tagsBefore?: string[];
  graph?: TopicGraph;
};

export type ActionItem = {
  task: string;
  owner?: string | null;
  /** YYYY-MM-DD. */
  due?: string | null;
  priority?: "High" | "Medium" | "Low" | null;
  /** The task was said in so many words. */
  heard?: true;
  /** Speakers' keys. */
  saidBy?: string;
  ownerSpeaker?: string;
};

/** What was discussed under one heading, and where in the recording it began. */
export type TopicBlock = {
  title: string;
  summary: string;
  points: string[];
  speakers: string[];
  outcome: string;
  startSec?: number;
};

export type CallSource = { app?: string; short?: string; bundle?: string; surface?: string };
/** How the meeting started; call detection adds its facts. */
export type DetectRecord = { auto: boolean; source?: CallSource; endedBy?: string } & Record<string, unknown>;

/** Free space when the recording started, and the pieces that reached no disk. */
export type StorageInfo = { disk?: string; lowAtStart?: boolean; full?: boolean; notSaved?: number };
/** An open pause: `since` on the wall clock, `at` in recorded seconds; `keep`: a personal call's end doesn't resume it. */
export type PauseState = { reason: PauseReason; since: number; at: number; keep: boolean; app?: string };
/** The microphone is lost. `red`: it stays away, and the person was told. */
type AudioStopped = { reason: string; since: number; at: number; red?: boolean } & Record<string, unknown>;
/** What the room's level tells, in whole numbers: counts of seconds, and decibels. Never sound. */
export type MicEvidence = Partial<
  Record<"seconds" | "activeS" | "quietS" | "floorDb" | "levelDb" | "peakDb", number>
>;
/** `endSec` is the recorded second at which the last words ended. */
type SilenceSnapshot = {
  asking: true;
  deadline: number;
  lastSpeechAt: number;
  endSec: number;
  hint: string;
  lang: "en" | "ar";
};
/** The silence check ended the meeting: by itself (`auto`), or by the person's answer. */
type SilenceEnd = {
  auto: boolean;
  endSec: number;
  at?: number;
  /** The line on the minutes after an automatic end. */
  hint?: string;
  lang: "en" | "ar";
  /** The application had ended while the question was up. */
  relaunch?: true;
};
