import { errorCodeOf } from "../base/error-message.ts";

/** The code of a failure, or of what caused it: a request that fails names its reason only there. */
export function faultCode(failure: unknown): string | undefined {
  const cause = failure instanceof Error ? failure.cause : undefined;
  return errorCodeOf(failure) || errorCodeOf(cause) || undefined;
}
