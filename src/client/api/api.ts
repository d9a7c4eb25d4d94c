import type { TokenPair } from "../stores/token-store.ts";
import type { DeletedAccount, Me, SignedIn } from "./account-shapes.ts";
import type { createEndpoints } from "./endpoints.ts";

/**
 * All that the application can ask of the maker's server. Every call fails with an `ApiError` and nothing else.
 * Ask for the methods you call: `Pick<Api, "getMeeting">`.
 */
export type Api = ReturnType<typeof createEndpoints> & Sessions;

export type Sessions = {
  readonly baseUrl: string;
  /** The address for pages that the system's browser opens. */
  readonly liveBaseUrl: string;
  readonly signedIn: boolean;
  /**
   * The session's number: it grows with every sign-in and every sign-out. Note it before a call; an answer that
   * arrives under another one belongs to another account.
   */
  readonly generation: number;
  guest(signal?: AbortSignal): Promise<Me | undefined>;
  /** `guestToken` is a guest's refresh token: the guest's meetings move into the account. */
  signInGoogle(grant: { idToken: string; guestToken?: string }): Promise<SignedIn>;
  exchange(grant: { code: string; guestToken?: string }): Promise<SignedIn>;
  /** `generation` is the session that the person meant: another one stays signed in. */
  logout(generation?: number): Promise<{ signedOut: boolean; sessionChanged?: true }>;
  deleteAccount(
    reason?: string,
    options?: { analyticsOff?: boolean; generation?: number },
  ): Promise<DeletedAccount & { reasonDropped?: true; sessionChanged?: true }>;
  /** New tokens before the old ones are refused. */
  refresh(): Promise<TokenPair>;
  /** Replaces the function that hears when this computer is signed out. */
  onSignedOut(hear: () => void): void;
  /** The body of an event stream, without any time limit. */
  stream(
    path: string,
    options?: { lastEventId?: string; signal?: AbortSignal },
  ): Promise<ReadableStream<Uint8Array>>;
};
