import { isRecord } from "../../base/is-record.ts";

/**
 * The one way in which a call to the maker's server fails. Callers decide by `code`, which is the server's own
 * where it gave one; `status` is 0 when no answer counts: no connection, too late, cancelled, another session.
 */
export class ApiError extends Error {
  override readonly name = "ApiError";
  readonly code: string;
  readonly status: number;
  readonly details: Record<string, unknown> | undefined;
  readonly requestId: string | undefined;

  constructor(code: string, facts: ApiErrorFacts = {}) {
    super(facts.message?.slice(0, 300) || code);
    this.code = code;
    this.status = facts.status ?? 0;
    this.details = facts.details;
    this.requestId = facts.requestId;
  }
}

type ApiErrorFacts = {
  status?: number;
  message?: string | undefined;
  details?: Record<string, unknown> | undefined;
  requestId?: string | undefined;
};

const FAILURES = {
  bad_url: "The server address is not a valid URL.",
  insecure_url: "Only https servers are accepted.",
  timeout: "The server did not answer in time.",
  aborted: "Cancelled.",
  network: "The server could not be reached.",
  consent_required: "This meeting stays on this computer.",
  session_changed: "The session changed while the request was on its way.",
} as const;
type FailureCode = keyof typeof FAILURES;

/** A failure on this side of the line. */
export function failure(code: FailureCode, requestId?: string): ApiError {
  return new ApiError(code, { message: FAILURES[code], requestId });
}

/** Nobody is signed in: nothing was sent. */
export function signedOut(): ApiError {
  return new ApiError("unauthorized", { status: 401, message: "Signed out." });
}

/** Any other error is a mistake of ours. */
export function codeOf(error: unknown): string {
  return error instanceof ApiError ? error.code : "internal";
}

const CODES: Record<number, string> = {
  400: "bad_request",
  401: "unauthorized",
  403: "forbidden",
  404: "not_found",
  409: "conflict",
  413: "too_large",
  426: "upgrade_required",
  429: "rate_limited",
  502: "service_unavailable",
  503: "not_ready",
};

/** The error that an answer outside 200 to 299 means. */
export function errorOfAnswer(
  { status, headers }: Pick<Response, "status" | "headers">,
  body: unknown,
  requestId: string,
): ApiError {
  const said = isRecord(body) && isRecord(body.error) ? body.error : {};
  const code = typeof said.code === "string" && said.code ? said.code : undefined;
  let details = isRecord(said.details) ? said.details : undefined;
  if (status === 429 && details?.retryAfterS === undefined) {
    const seconds = Number(headers.get("retry-after"));
    if (seconds > 0) details = { ...details, retryAfterS: seconds };
  }
  return new ApiError(code ?? CODES[status] ?? (status >= 500 ? "internal" : "bad_request"), {
    status,
    message: typeof said.message === "string" ? said.message : undefined,
    details,
    requestId,
  });
}
