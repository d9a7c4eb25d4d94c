import type { Speaker } from "../../record/account-copy.ts";

/** Who spoke in a meeting, as its minutes show them, and whether they can be named. */
export type SpeakersView = {
  /** "preparing" while the voices are being told apart. */
  state: "preparing" | "ready";
  list: Speaker[];
  canName: boolean;
  /** Names to offer; `taken`: a speaker carries it already. */
  invitees: { name: string; taken: boolean }[];
  /** By the speaker's key, up to three lines to know them by. */
  quotes: Record<string, string[]>;
};

export type SpeakerActions = {
  /** An empty name takes the name away. */
  "speaker:name": { meetingId?: string; key: string; name?: string };
};
