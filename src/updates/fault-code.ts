import { isRecord } from "../base/is-record.ts";

/** The code of a failure, or of what caused it: a request that fails names its reason only there. */
export function faultCode(failure: unknown): string | undefined {
  const { code, cause } = isRecord(failure) ? failure : {};
  if (typeof code === "string" && code) return code;
  return cause ? faultCode(cause) : undefined;
}
