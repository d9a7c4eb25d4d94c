import type { RemindersConfig } from "./reminder-shapes.ts";

/** The signed-in person or guest, with the organisations that decide where a meeting's text may go. */
export type Me = {
  user: User;
  organisations: Organisation[];
};

export type User = {
  /** The owner of a session: compared wherever the account must not have changed meanwhile. */
  id: string;
  /** "guest" for a guest; anything else is an account. */
  kind: string;
  email?: string | null;
  displayName?: string | null;
  providers?: string[];
  /** Null or absent: the server did not say. */
  guestMeetingsLeft?: number | null;
  guestSigninReason?: SigninReason | null;
  /** The account's choice not to help improve the application. */
  analyticsOff?: boolean;
  aiConsent?: { allowed: boolean | null };
  interests?: string[];
  otherInterest?: string | null;
  orgName?: string | null;
  locale?: string;
  onboarding?: Onboarding;
};

/** Why a guest must sign in. */
export type SigninReason = "timeLimit" | "freeMeetingUsed";

export type Onboarding = {
  done?: boolean;
  defaultOrgId?: string | null;
  /** Kinds of meetings. */
  howYouMeet?: string[] | null;
  recordingNoticeAt?: string | null;
};

export type Organisation = {
  id: string;
  /** The short key under which the computer files meetings. */
  slug: string;
  name: string;
  kind: "company" | "personal";
  role?: string;
  /** Absent: a member. */
  member?: boolean;
  /** Whether meetings may be shared outside the organisation. */
  shareOutside?: boolean;
  /** By which signs a meeting is known as this organisation's. */
  detect?: Partial<
    Record<"emails" | "domains" | "chromeProfileEmails" | "defaultApps" | "aliases", string[]>
  >;
  cloudPolicy?: "yes" | "ask" | "no";
  /** The person's own answer; absent or null: not asked yet. */
  consent?: boolean | null;
  /** The server's verdict for this person; an older server leaves it to the client. */
  gate?: Gate;
  /** Whether the owner may open a closed gate for one meeting. */
  overridable?: boolean;
  /** Organisations of one group are processed by one provider. */
  processingGroup?: number;
  /** What an older server sends in place of the group: compared, never shown. */
  provider?: string;
};

/** May a meeting's text go to the server: yes, once the owner allows it, or never. */
export type Gate = "open" | "cloud" | "local";

export type DeviceBody = {
  id: string;
  name: string;
  platform: "macos" | "windows";
  appVersion?: string;
};

/** `expiresIn` counts seconds. */
export type Tokens = { accessToken: string; refreshToken: string; expiresIn?: number };

/** What every sign-in answers beside the tokens; `moved` counts the guest's meetings that came along. */
export type SignedIn = { me: Me | undefined; moved: number };

/** What the server offers to everyone, signed in or not. */
export type PublicConfig = {
  /** Which sign-in buttons work; absent: an older server doesn't say. */
  auth?: { appleWeb: boolean; google: boolean };
  /** Null: the server doesn't tell voices apart. */
  speakers: SpeakersLimits | null;
  reminders: RemindersConfig;
  serverTranscription: TranscriptionInfo;
};

/** The server's limits for a whole recording; 0: none. */
export type SpeakersLimits = { maxBytes: number; maxSeconds: number; chunkMaxBytes: number };

export type TranscriptionInfo = {
  available: boolean;
  /** Arabic and English are told apart piece by piece. */
  autoLanguage: boolean;
  /** 0: no limit. */
  maxBytes: number;
  maxSeconds: number;
};

export type MePatch = {
  interests?: string[];
  otherInterest?: string | null;
  orgName?: string | null;
  displayName?: string;
  locale?: string;
  analyticsOff?: boolean;
  /** Merged into what the account holds. */
  onboarding?: Onboarding;
};

export type Device = {
  id: string;
  name: string;
  platform: string;
  current: boolean;
  lastSeenAt?: string | null;
};

export type DeletedAccount = { appleRevoke: string | null };

export type Writing = { tone?: string; instruction?: string; style?: string };
/** `same`: there was nothing to change. */
export type RewriteAnswer =
  | { ok: true; text?: string; same?: true; styleCut?: true }
  | { ok: false; why?: "rejected" | "timeout" | "limit" };
