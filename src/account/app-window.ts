import type { SigninReason } from "../client/index.ts";
import type { DesktopWindow } from "../desktop/index.ts";

export type View = "home" | "signin" | "settings" | "live" | "meeting";

/**
 * Why the sign-in shows: the guest's free meeting is used, this device gets no guest any more, or the server has no
 * guests at all.
 */
export type SigninAsk = "quota" | "device" | "account";

/** A line in the window's banner. */
type Notice = { kind: "info" | "error"; code: string; text: string };

/** What the account, and the rest of the application through it, says to the application's own window. */
export type AppWindow = {
  /** Null while it is closed. */
  current(): DesktopWindow | null;
  /** Shows the window on a view, or where the person left it; false when there is none to show. */
  open(view?: View, id?: string): boolean;
  /** The person is at something there that no news may take from them. */
  isOccupied(): boolean;
  /** The person sees what the window says of this meeting; without one, what it says on every screen. */
  isSeen(meetingId?: string): boolean;
  /** The organisation chosen in its workspace menu, also while it is closed; "shared" and null are none. */
  viewOrg(): string | null;
  /** Draws what is now. */
  push(): void;
  askSignin(reason: SigninAsk, why?: SigninReason): void;
  /** The server makes no guest for a while, or does again. */
  guestLimited(isLimited: boolean, retryAfterS?: number): void;
  /** The account has left this computer. */
  sessionEnded(): void;
  showNotice(notice: Notice): void;
  /** Answers the question about the server for people who used the application before there was one. */
  autoAiConsent(): Promise<unknown>;
  /** Sends the answers that are still held for an undo. */
  flushCards(): void;
  /** The application is about to end: what the window has begun is left as the next run can take it up. */
  beforeQuit(): void;
  /** Does one of the window's actions for a reminder, a link or the tray; answers what it answers. */
  act(name: string, payload?: Record<string, unknown>): Promise<unknown>;
};
