import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../../src/base/atomic-write.ts";
import { readJson } from "../../src/base/read-json.ts";
import type {
  Commitment,
  DeviceBody,
  HeldMinutes,
  MeetingCreateBody,
  MeetingImportBody,
  Organisation,
  RecapResponse,
  RecordingStart,
  ReminderSettings,
  SegmentBody,
  ServerStatus,
  User,
  Writing,
} from "../../src/client/index.ts";
import type { MeetingSummary } from "../../src/record/index.ts";

/** Someone with an account, or a guest. */
export type Person = {
  user: User;
  /** The organisation that is this person's alone. */
  personalOrg: string;
  /** By organisation: may meetings go to the server? */
  consents: Record<string, boolean>;
  settings: { reminders: ReminderSettings; updatedAt: string | null };
  writing: Required<Writing>;
  commitments: Commitment[];
  /** What was answered to a change that may be sent again, by its own id. */
  given: Record<string, unknown>;
  /** With whom this person shared meetings, the latest first. */
  recipients: Recipient[];
};
type Recipient = { id: string; email: string; name: string };

/** Tokens are kept as hashes. */
export type Session = {
  userId: string;
  device: DeviceBody;
  access: string;
  refresh: string;
  /** The refresh token before this one, and until when it is still taken: its answer may have been lost. */
  previous?: { refresh: string; until: number };
  expiresAt: number;
  lastSeenAt: number;
};

/** A meeting as its devices have sent it, with what the server adds. */
export type StoredMeeting = Omit<MeetingCreateBody, "status" | "timezone" | "override"> &
  Partial<Pick<MeetingImportBody, "elapsed" | "words" | "lang" | "todo" | "memoryLinks">> & {
    status: ServerStatus;
    /** Grows with every change. */
    rev: number;
    /** The device that records it. */
    deviceId: string;
    /** Set on what is left of a deleted meeting. */
    deletedAt?: string;
    summary?: Partial<MeetingSummary> | null;
    /** Why there are no minutes, for people and as a word. */
    error?: string;
    errorCode?: string;
    /** Why the minutes are held back. */
    pending?: HeldMinutes;
    speakersState?: "uploading" | "processing" | "done";
    /** `auto`: the name is a guess. */
    speakers?: { key: string; name?: string | null; auto?: boolean }[];
    /** The interest through which the person wants to see the follow-ups. */
    viewAs?: string | null;
    held: HeldMeeting;
  };

/** What the server keeps beside the meeting that it shows. */
type HeldMeeting = {
  owner: string;
  changedAt: number;
  /** The owner wants this meeting on the server although its organisation's gate is closed. */
  override?: true;
  paused?: boolean;
  pieces: Record<number, Piece>;
  taps: Record<string, Tap>;
  /** Earlier decisions that the owner took off this meeting's; "none" when it goes on from no earlier meeting. */
  unlinked: string[];
  recaps: Record<string, RecapResponse>;
  recording?: RecordingStart & { state: string };
  shares: HeldShare[];
};
/** `own`: the text is this server's own transcription. */
export type Piece = SegmentBody & { own?: true };
/** What was answered to one item of a meeting, on any device. */
export type Tap = {
  asked?: boolean;
  expanded?: boolean;
  /** Its card was put away. */
  gone?: true;
  /** Its card was put off until then. */
  until?: number;
  feedback?: { verdict: "up" | "down"; reason?: string };
  decision?: string;
  edits?: { owner?: string | null; due?: string | null };
};
export type HeldShare = { id: string; email: string; name: string; at: string; filedOrgId: string | null };

type Accounts = {
  people: Person[];
  sessions: Session[];
  companies: Organisation[];
  /** Devices that have had their guest. */
  knownDevices: string[];
};

export type Store = ReturnType<typeof openStore>;

/** All that the server knows, as files of one folder: a restart forgets nothing that was answered. */
export function openStore(folder: string) {
  const accountsFile = join(folder, "accounts.json");
  const meetingsFolder = join(folder, "meetings");
  mkdirSync(meetingsFolder, { recursive: true });
  const nobody: Accounts = { people: [], sessions: [], companies: [], knownDevices: [] };
  const accounts = (readJson(accountsFile) as Accounts | undefined) ?? nobody;
  const meetings = new Map<string, StoredMeeting>();
  for (const name of readdirSync(meetingsFolder).filter((file) => file.endsWith(".json"))) {
    const meeting = readJson(join(meetingsFolder, name)) as StoredMeeting;
    meetings.set(meeting.id, meeting);
  }
  let saved = JSON.stringify(accounts);
  const fileOf = (id: string) => join(meetingsFolder, `${id}.json`);

  return {
    accounts,
    meetings,
    /** Where the bytes of a meeting's recording wait for the rest. */
    recordingFile: (id: string) => join(meetingsFolder, `${id}.part`),
    saveAccounts() {
      const now = JSON.stringify(accounts);
      if (now !== saved) atomicWrite(accountsFile, now, { mode: 0o600 });
      saved = now;
    },
    saveMeeting(meeting: StoredMeeting) {
      meetings.set(meeting.id, meeting);
      atomicWrite(fileOf(meeting.id), JSON.stringify(meeting), { mode: 0o600 });
    },
    removeMeeting(id: string) {
      meetings.delete(id);
      rmSync(fileOf(id), { force: true });
    },
  };
}
