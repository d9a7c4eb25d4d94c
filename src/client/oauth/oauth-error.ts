export type OAuthCode =
  | "aborted"
  | "browser_timeout"
  | "denied"
  | "provider_unavailable"
  | "state_mismatch"
  | "no_code"
  | "browser_failed"
  | "no_secret"
  | "exchange_failed"
  | "loopback_failed";

/** A browser sign-in that came to nothing. It carries its code alone: everything else about it is secret. */
export class OAuthError extends Error {
  override readonly name = "OAuthError";
  readonly code: OAuthCode;

  constructor(code: OAuthCode) {
    super(code);
    this.code = code;
  }
}
