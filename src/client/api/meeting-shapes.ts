import type {
  ContextSource,
  FollowupCard,
  GapPause,
  LinkAnswer,
  LinkQuestion,
  LinkRelation,
  MeetingSummary,
  Speaker,
  SpeakersState,
  TopicGraph,
  TranscriptLine,
} from "../../record/index.ts";
import type { MeetingLang } from "../answers/fields.ts";
import type { Gate } from "./account-shapes.ts";

/** Meetings as the maker's server takes them, and as its answers are read. */

export type Meeting = LiveCard & {
  id: string;
  /** The id on the computer that recorded it. */
  localId?: string;
  status?: ServerStatus;
  /** Grows with every change. */
  rev: number;
  title: string;
  startedAt: string;
  elapsed: number;
  words: number;
  lang: MeetingLang;
  /** An older server doesn't say where a meeting is filed. */
  orgId?: string | null;
  orgState?: Filing["orgState"];
  resolvedBy?: Filing["resolvedBy"];
  source: { app: string | null; surface: string | null };
  context: { calendarTitle: string; attendees: { name: string }[]; project: string | null };
  deviceId: string | null;
  /** Only on a meeting that somebody else shared with the account. */
  shared?: SharedInfo;
  /** Null: there are no minutes. Absent: the answer says nothing of them. */
  summary?: MeetingSummary | null;
  todo?: Record<string, boolean>;
  /** Why there are no minutes, for people and as a word; empty where nothing failed. */
  error: string;
  errorCode: string;
  /** Why the minutes are held back. */
  pending: HeldMinutes | null;
  /** An older server says nothing of speakers. */
  speakers?: ServerSpeakers;
  decisionHistory?: Record<string, unknown>[];
  /** Only when asked for. */
  transcript?: TranscriptGroup[];
};

export type ServerStatus =
  "recording" | "transcribing" | "summarizing" | "done" | "error" | "waiting" | "interrupted";

/** "unsorted": the meeting must first be filed under an organisation. */
export type HeldMinutes = "unsorted" | Exclude<Gate, "open">;

export type ServerSpeakers = { state: NonNullable<SpeakersState["state"]>; list: Speaker[] };

/** What a meeting shows beside its text, while it records and afterwards; each only where the server sent it. */
export type LiveCard = {
  followup?: FollowupCard;
  linkAsks?: LinkQuestion[];
  /** The owner's answers, by the earlier meeting's server id. */
  memoryLinks?: Record<string, LinkAnswer>;
  needsAction?: Record<string, unknown>[];
  /** The interest through which the server picks follow-ups; null: the owner's own blend. */
  viewAs?: string | null;
  cards?: unknown[];
};

export type LiveState = LiveCard & {
  rev: number;
  status?: ServerStatus;
  elapsed?: number;
  words?: number;
  paused: boolean;
  /** The meeting's text may not go to a model. */
  off: boolean;
  topic: string | null;
  topics: { topic: string; at: string }[];
  feed: Record<string, unknown>[];
};

/** A piece of the transcript with its speakers' keys, or a pause. */
export type TranscriptGroup = {
  seq: number;
  t0: number;
  lines: TranscriptLine[];
  pause?: GapPause;
};

/** Who shared a meeting with the account, and where the account filed it. */
export type SharedInfo = {
  by: { name: string; email: string };
  at: string | null;
  access: "read";
  filedOrgId: string | null;
};

/** A meeting of the account as lists show it. */
export type ListedMeeting = {
  id: string;
  title: string;
  startedAt: string | null;
  decisionLine: string | null;
  orgId: string | null;
  openActions: number;
  elapsed: number;
  /** Why its minutes are held back. */
  pending: HeldMinutes | null;
  status: string | null;
  deviceId: string | null;
  paused?: true;
  shared?: SharedInfo;
  series?: { id: string; count: number; firstStartedAt: string | null };
};

export type FoundMeeting = ListedMeeting & { snippet: string };

/** The months and people that a list can be narrowed to. */
export type Facets = {
  months: { month: string; count: number }[];
  people: { name: string; count: number }[];
};

/** Months and people only where they were asked for. */
export type MeetingPage = Partial<Facets> & {
  items: ListedMeeting[];
  nextCursor: string | null;
  total: number | null;
  totalRows: number | null;
};

/** What a computer that keeps copies must know of a meeting that changed. */
export type MeetingChange = { id: string; rev: number; isDone: boolean; isDeleted: boolean };
export type MeetingChanges = {
  items: MeetingChange[];
  nextCursor: string | null;
  /** When the first page was read: the next catch-up begins there. */
  serverTime: string | null;
};

export type MeetingQuery = {
  orgId?: string;
  status?: string;
  cursor?: string | null;
  limit?: number;
  group?: string;
  series?: string;
  forMe?: boolean;
  person?: string;
  from?: string;
  to?: string;
  facets?: readonly string[];
  timezone?: string;
  shared?: SharedToo;
};

/** Also meetings shared with the account, or only those. */
export type SharedToo = "include" | "me";

/** Where a meeting is filed. */
export type Filing = {
  orgId: string | null;
  orgState: "filed" | "suggested" | "unsorted";
  resolvedBy: "user" | "auto";
};

export type MeetingSource = {
  capture: "upload" | "mic" | "system_mic";
  app?: NonNullable<ContextSource["app"]>;
  surface: "native" | "browser" | "room" | null;
  /** Call detection started the recording. */
  auto: boolean;
};

export type MeetingContext = {
  calendarTitle?: string;
  attendees?: { name: string; email: string | null }[];
  project?: string;
  orgConfidence?: number;
};

/** The id is the client's choice: the same body sent again gives the same meeting. */
export type MeetingCreateBody = Filing & {
  id: string;
  localId: string;
  title: string;
  startedAt: string;
  timezone: string;
  source: MeetingSource;
  context: MeetingContext | null;
  status: string;
  override?: true;
};

/** A meeting that was finished on the computer: its minutes, never its transcript. */
export type MeetingImportBody = Filing & {
  localId: string;
  title: string;
  startedAt: string;
  timezone: string;
  elapsed: number;
  lang: string;
  words: number;
  source: MeetingSource;
  context: MeetingContext | null;
  summary: Partial<MeetingSummary> | null;
  todo: Record<string, boolean>;
  memoryLinks: Record<string, { relation: LinkRelation; by: "owner"; at: number }>;
};

export type MeetingPatch = Partial<Filing> & {
  paused?: boolean;
  elapsed?: number;
  status?: "interrupted";
  title?: string;
  context?: MeetingContext | null;
  viewAs?: string | null;
};

/** One piece of the transcript, or a pause in it. */
export type SegmentBody = {
  t0: number;
  dur: number;
  lang?: string;
  engine?: string;
  /** Of two texts of one piece the server keeps the one that ranks higher. */
  rank?: "device-turbo";
  lines: Omit<TranscriptLine, "sp">[];
  pause?: GapPause;
  elapsed?: number;
};

export type SegmentBatch = { segments: ({ seq: number } & SegmentBody)[]; override?: true };

export type SegmentAnswer = {
  rev?: number;
  /** When the server next looks at the meeting's text; absent where it may not. */
  nextPassInMs?: number;
};

/** With `lang` the language is fixed; `langHint` only leans towards one. Times count seconds. */
export type AudioQuery = {
  lang?: "ar" | "en";
  langHint?: "ar" | "en";
  t0?: number;
  dur?: number;
  elapsed?: number;
};

/** The server's text of one piece; its lines count seconds from the start of the meeting. */
export type SegmentAck = SegmentAnswer & {
  /** Absent where the answer holds no text, which is not one without speech. */
  segment?: { lines: { t: number; text: string }[]; lang: string };
  /** False: the server kept another text. */
  applied: boolean;
};

/** `known` are topics that the minutes should name the same way. */
export type MinutesBody = { override?: true; known?: string[] };
export type EndBody = MinutesBody & { elapsed: number; lastSeq: number; lang: string; recovered?: true };
export type MinutesState = { status?: ServerStatus; rev: number };

/** Either new minutes, or the graph of topics with the people's names by alias. */
export type Weave = {
  summary: MeetingSummary | null;
  graph?: TopicGraph;
  people: ReadonlyMap<string, string>;
};

export type RecapBody = { audience?: string; lang?: "ar" | "en"; regenerate?: true };
export type RecapResponse = {
  text: string;
  actionId?: string;
  lang?: "ar" | "en";
  defaultLang?: "ar" | "en";
  subject?: string;
  cached?: boolean;
};

export type RecordingStart = {
  contentType: "audio/mp4";
  bytes: number;
  seconds: number;
  /** Where in the meeting the recording begins. */
  offsetSeconds: number;
  sha256: string;
};
/** `received` counts the bytes that the server holds, from the start of the file. */
export type RecordingUpload = {
  state: string;
  received: number;
  /** 0: no limit. */
  chunkMaxBytes: number;
};
