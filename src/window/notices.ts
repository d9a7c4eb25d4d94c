import { errorCodeOf } from "../base/error-message.ts";
import type { Notice } from "../ui/index.ts";

const IN_USE =
  "The file is open in another program or can’t be changed. Close it there, or choose another name.";

/** What the banner says of a failure. The page finds the Arabic by these very texts. */
export const NOTICE = {
  network: "The server could not be reached.",
  timeout: "The server did not answer in time.",
  unauthorized: "You are signed out. Sign in again.",
  rate_limited: "Too many attempts. Wait a moment and try again.",
  forbidden: "The server refused this.",
  consent_required: "This organisation does not allow it.",
  policy_closed: "This organisation keeps its meetings on this device.",
  bad_request: "That was not accepted.",
  bad_time: "This time has passed, or can't be read. Choose another one.",
  insecure_url: "Only https servers are accepted.",
  bad_url: "That is not a server address.",
  upgrade_required: "This app is too old for the server. Update it.",
  not_found: "That no longer exists.",
  conflict: "That cannot be done right now.",
  service_unavailable: "This service is not available right now.",
  model_unavailable: "This service is not available right now.",
  not_ready: "The server is starting. Try again in a minute.",
  signin_required: "Sign in to keep recording meetings.",

  EBUSY: IN_USE,
  EPERM: IN_USE,
  EACCES: IN_USE,
  ENOSPC: "Your computer is out of storage. Free up space, then try again.",

  browser_timeout: "The sign-in in the browser took too long. Try again.",
  denied: "The sign-in was cancelled in the browser.",
  state_mismatch: "The sign-in could not be confirmed. Try again.",
  no_code: "The browser did not send the sign-in back. Try again.",
  browser_failed: "The browser could not be opened.",
  loopback_failed: "The sign-in could not come back from the browser. Try again.",
  no_secret: "Google sign-in is not set up in this copy of the app. Use Apple instead.",
  exchange_failed: "Google did not confirm the sign-in. Try again.",
  not_set_up: "Sign-in is not available in this copy of the app.",
  rejected: "The server did not accept this sign-in. Try again.",
  provider_unavailable: "This sign-in is not available right now. Try the other one, or try again later.",
};

export const UNKNOWN_FAILURE = "Something went wrong.";

/** An action that could not be done, for a reason that the banner knows. */
export class Refused extends Error {
  override readonly name = "Refused";
  readonly code: keyof typeof NOTICE;

  constructor(code: keyof typeof NOTICE) {
    super(code);
    this.code = code;
  }
}

/** The code that a failure of the server, the disk or the window carries. */
export const failureCode = (error: unknown): string => errorCodeOf(error) || "internal";

/** Lets a failure pass that only says that what is to go has gone already: by a second press, or elsewhere. */
export function unlessGone(error: unknown): void {
  if (failureCode(error) !== "not_found") throw error;
}

const TEXTS = new Map<string, string>(Object.entries(NOTICE));

export const failureText = (code: string): string => TEXTS.get(code) ?? UNKNOWN_FAILURE;

export function noticeOf(error: unknown): Notice {
  const code = failureCode(error);
  return { kind: "error", code, text: failureText(code) };
}

/** The server could not be heard; nothing else was wrong. */
export const isUnreached = ({ code }: Notice): boolean => code === "network" || code === "timeout";

export const info = (code: string, text: string): Notice => ({ kind: "info", code, text });

/** Refuses an action whose payload lacks one of these. Null is a value: it takes something away. */
export function need<Field extends string>(
  payload: { readonly [F in Field]?: unknown },
  ...fields: Field[]
): void {
  if (fields.some((field) => payload[field] === undefined)) throw new Refused("bad_request");
}
