import { isRecord } from "./is-record.ts";

/** The JSON object in a model's answer, whatever stands around it. Throws when there is none. */
export function parseJson(answer: string): Record<string, unknown> {
  const [start, end] = [answer.indexOf("{"), answer.lastIndexOf("}")];
  if (start < 0 || end < start) throw new Error("model did not return JSON");
  return JSON.parse(answer.slice(start, end + 1));
}

/** The same for those who only ask whether there is one. */
export function objectIn(answer: unknown): Record<string, unknown> | null {
  try {
    const value = parseJson(String(answer ?? ""));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
