/** The code of a failure, or of what caused it: a request that fails names its reason only there. */
export function faultCode(failure: unknown): string | undefined {
  const { code, cause } = (failure ?? {}) as { code?: unknown; cause?: { code?: unknown } };
  return [code, cause?.code].find((found) => typeof found === "string" && found !== "") as string | undefined;
}
