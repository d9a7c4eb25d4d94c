import type {
  ContextSource,
  FollowupCard,
  GapPause,
  LinkRelation,
  MeetingSummary,
  TranscriptLine,
} from "../../record/index.ts";
import type { Gate } from "./account-shapes.ts";

/**
 * Meetings as the maker's server sends and takes them. What arrives is only what the server promises: whoever
 * keeps or shows it cuts and checks it first.
 */
export type Meeting = {
  id: string;
  /** The id on the computer that recorded it. */
  localId?: string;
  status: ServerStatus;
  /** Grows with every change. */
  rev: number;
  title: string;
  startedAt: string;
  elapsed?: number;
  words?: number;
  lang?: string;
  orgId?: string | null;
  orgState?: Filing["orgState"];
  resolvedBy?: Filing["resolvedBy"];
  source?: MeetingSource | null;
  context?: MeetingContext | null;
  deviceId?: string | null;
  /** Set on what is left of a deleted meeting. */
  deletedAt?: string | null;
  summary?: ServerSummary | null;
  todo?: Record<string, boolean>;
  error?: string | null;
  errorCode?: string | null;
  /** Why the minutes are held back. */
  pending?: HeldMinutes | null;
  speakersState?: "none" | "uploading" | "processing" | "done" | "failed";
  /** `auto`: the name is a guess. */
  speakers?: { key: string; name?: string | null; auto?: boolean }[];
  decisionHistory?: { index: number; status: string; prior: Record<string, unknown> }[];
  /** Present on a meeting that somebody else shared with the account. */
  shared?: Shared | null;
  /** Only when asked for. */
  transcript?: TranscriptGroup[];
} & Omit<LiveCard, "failNote">;

export type ServerStatus =
  "recording" | "transcribing" | "summarizing" | "done" | "error" | "waiting" | "interrupted";

/** "unsorted": the meeting must first be filed under an organisation. */
export type HeldMinutes = "unsorted" | Exclude<Gate, "open">;

/** What a meeting shows beside its text, while it records and afterwards. */
export type LiveCard = {
  followup?: (Partial<FollowupCard> & Record<string, unknown>) | null;
  failNote?: string;
  linkAsks?: { choices: { id: string; title: string; date: string; waiting?: boolean }[] }[];
  /** By the earlier meeting's server id. */
  memoryLinks?: Record<string, { relation: LinkRelation } & Record<string, unknown>>;
  needsAction?: Record<string, unknown>[];
  /** The interest through which the server picks follow-ups; null: the owner's own blend. */
  viewAs?: string | null;
  /** The version of the cards' schema. */
  cardsV?: number;
  cards?: unknown[];
};

export type LiveState = LiveCard & {
  rev: number;
  status?: ServerStatus;
  elapsed?: number;
  words?: number;
  paused?: boolean;
  /** The meeting's text may not go to a model. */
  off?: boolean;
  topic?: string | null;
  topics?: { topic: string; at: string }[];
  feed?: Record<string, unknown>[];
};

export type ServerSummary = Partial<Omit<MeetingSummary, "actionItems">> & {
  /** For each decision the speaker's key. */
  decisionsBy?: (string | null)[];
  actionItems?: {
    task: string;
    owner?: string | null;
    due?: string | null;
    priority?: string | null;
    heard?: boolean;
    saidBy?: string;
    ownerSpeaker?: string;
  }[];
};

export type TranscriptGroup = {
  seq: number;
  t0: number;
  lines?: { t: number; text: string; speaker?: string | null }[];
  pause?: GapPause;
};

export type Shared = {
  by: { name?: string; email?: string };
  at?: string | null;
  filedOrgId?: string | null;
};

/** A meeting in a list. */
export type MeetingRow = {
  id: string;
  title: string;
  startedAt: string;
  decisionLine?: string | null;
  orgId?: string | null;
  openActions?: number;
  elapsed?: number;
  pending?: HeldMinutes | null;
  status?: ServerStatus;
  paused?: boolean;
  deviceId?: string | null;
  rev?: number;
  deletedAt?: string | null;
  shared?: Shared | null;
  series?: { id: string; count: number; firstStartedAt?: string } | null;
};

export type MeetingList = {
  items: MeetingRow[];
  nextCursor?: string | null;
  /** When the first page was read: the next catch-up begins there. */
  serverTime?: string;
  total?: number;
  totalRows?: number;
  facets?: { months?: { month: string; count: number }[]; people?: { name: string; count: number }[] };
};

export type MeetingQuery = {
  orgId?: string;
  status?: string;
  updatedSince?: string;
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

export type FoundMeeting = {
  id: string;
  title: string;
  startedAt: string;
  orgId?: string | null;
  snippet?: string;
  decisionLine?: string | null;
  shared?: Shared | null;
  deletedAt?: string | null;
};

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
  summary: ServerSummary | null;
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

export type SegmentAnswer = { rev?: number; live?: LivePass };
/** When the server next looks at the meeting's text, if it may. */
export type LivePass = { allowed?: boolean; nextPassInMs?: number };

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
  segment?: { lines?: { t: number; text: string }[]; lang?: string };
  /** False: the server kept another text. */
  applied?: boolean;
};

/** `known` are topics that the minutes should name the same way. */
export type MinutesBody = { override?: true; known?: string[] };
export type EndBody = MinutesBody & { elapsed: number; lastSeq: number; lang: string; recovered?: true };
export type MinutesState = { status: ServerStatus; rev: number };

/** Either new minutes, or the graph of topics with the people's names by alias. */
export type Weave = {
  summary?: ServerSummary;
  graph?: Record<string, unknown>;
  people?: Record<string, string>;
};

export type RecapBody = { audience?: string; lang?: "ar" | "en"; regenerate?: true };
export type RecapResponse = {
  text: string;
  actionId?: string;
  lang?: string;
  defaultLang?: string;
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
  bytes?: number;
  chunkMaxBytes?: number;
};

export type Share = { id: string; kind: "member" | "email"; name?: string; email?: string };
export type ShareList = { items: Share[]; limit?: number; outsideAllowed?: boolean };
/** Exactly one way to name the person. */
export type ShareBody = { ref: string } | { userId: string } | { email: string; resend?: true };
export type ShareSuggestion = {
  ref: string;
  kind: string;
  name?: string;
  email?: string;
  inMeeting?: boolean;
  recentId?: string;
};
export type ShareSuggestions = {
  recent?: ShareSuggestion[];
  colleagues?: ShareSuggestion[];
  attendees?: ShareSuggestion[];
};
