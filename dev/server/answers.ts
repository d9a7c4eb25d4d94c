import type {
  Commitment,
  Filing,
  HeldMinutes,
  MeetingContext,
  MeetingSource,
  ReminderSettings,
  ServerStatus,
} from "../../src/client/index.ts";
import type { FollowupCard, GapPause, LinkRelation, MeetingSummary } from "../../src/record/index.ts";

/** What this server answers, as it goes over the line. The application takes nothing of it on trust. */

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

export type SegmentAnswer = { rev?: number; live?: LivePass };

/** When the server next looks at the meeting's text, if it may. */
export type LivePass = { allowed?: boolean; nextPassInMs?: number };

/** The server's text of one piece; its lines count seconds from the start of the meeting. */
export type SegmentAck = SegmentAnswer & {
  segment?: { lines?: { t: number; text: string }[]; lang?: string };
  /** False: the server kept another text. */
  applied?: boolean;
};

/** Either new minutes, or the graph of topics with the people's names by alias. */
export type Weave = {
  summary?: ServerSummary;
  graph?: Record<string, unknown>;
  people?: Record<string, string>;
};

export type RecapResponse = {
  text: string;
  actionId?: string;
  lang?: string;
  defaultLang?: string;
  subject?: string;
  cached?: boolean;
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

/** What the server offers to everyone, signed in or not. */
export type PublicConfig = {
  /** Which sign-in buttons work. */
  auth?: { appleWeb?: boolean; google?: boolean };
  speakers?: {
    available?: boolean;
    maxBytes?: number;
    maxSeconds?: number;
    chunkMaxBytes?: number;
    formats?: string[];
  };
  reminders?: Record<string, unknown>;
  serverTranscription?: {
    available?: boolean;
    /** Arabic and English are told apart piece by piece. */
    autoLanguage?: boolean;
    maxBytes?: number;
    maxSeconds?: number;
  };
};

export type AccountSettings = { reminders: ReminderSettings; updatedAt?: string | null };

export type OnboardingWords = {
  step: string;
  lang: "ar" | "en";
  platform: string;
  source: "model" | "fallback" | "cache";
  copy: Record<string, unknown>;
};

export type LiveNow = {
  meetingId: string;
  title: string;
  startedAt: string | null;
  devicePlatform: string | null;
  paused: boolean;
  elapsed?: number;
};

export type CommitmentList = { items: Commitment[]; rev: number; settings: AccountSettings };
