import type { Me, MePatch } from "../client/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { ActionName, Actions, MeetingView, Notice, ShownView, StoredView } from "../ui/index.ts";
import type { WindowDeps } from "./deps.ts";
import type { RemoteMeeting } from "./minutes/remote-meeting.ts";
import type { Slices } from "./slices.ts";

/**
 * What every part of the window works with. Each part is a slice of its own: it keeps its variables, takes its
 * actions, adds its share to the state, and forgets what belongs to the account. Slices call each other through
 * `slices`, which is complete before the first action.
 */
export type WindowContext = WindowDeps & {
  slices: Slices;
  screen: Screen;
  /** The account or the guest; null without either. */
  me(): Me | null;
  /** The meeting in progress on this computer, from its first second until its minutes are written. */
  current(): MeetingRecord | null;
  /** The meeting that an action is about: the one it names, else the one in progress, else the one on screen. */
  meetingOf(payload: { readonly meetingId?: unknown }): string | null;
  /** Changes the account on the server, and here by its answer; false when that didn't hold the account. */
  updateMe(patch: MePatch): Promise<boolean>;
  /** Shows what is now. Every action ends with this; call it only to show something earlier. */
  push(): void;
  /** Shows a failure without failing the action. */
  fail(error: unknown): void;
  /** Nothing of the account stays in memory. */
  forgetAccount(): void;
};

/** Where the window stands. */
export type Screen = {
  /** What the person chose. Sign-in and onboarding stand over it while they are needed. */
  view: StoredView;
  /** The meeting of the minutes: its local id, or the server's for `remote`. */
  selected: string | null;
  /** The minutes that were read from the server because the meeting isn't kept here. */
  remote: RemoteMeeting | null;
  /** The meeting whose minutes opened by themselves. */
  justEnded: string | null;
  notice: Notice | null;
};

/** What is settled before the slices add their shares to the state. */
export type Shown = {
  me: Me | null;
  current: MeetingRecord | null;
  view: ShownView;
  /** The minutes on screen. */
  minutes: MeetingView | null;
};

/** What arrives from the page: the names are known, nothing else is. */
export type Arrived<Payload> = [NonNullable<Payload>] extends [never]
  ? Record<never, never>
  : { readonly [Field in keyof NonNullable<Payload>]?: unknown };

/** An action may fail with an error that carries a `code`: the notice says what it means. */
export type Takes<Name extends ActionName> = {
  [N in Name]: (payload: Arrived<Actions[N]>) => unknown;
};
