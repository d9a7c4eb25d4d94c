import type { Clock } from "../../base/clock.ts";
import { NoAnswer, within } from "../../base/within.ts";

/** An answer that was cut off, or is no JSON, says nothing: nobody may take it for an empty one. */
type Body = { value: unknown } | { broken: "timeout" | "network" };

/** Years of meetings need a tenth of either. */
const MOST_MS = 2 * 60_000;
const MOST_CHARS = 32 * 1024 * 1024;

/**
 * Reads an answer's JSON. The time-out of a request ends with its headers, so the body has limits of its own: each part of
 * it must come within `idleMs` of the last, and an answer that drips, or never ends, is given up.
 */
export async function readBody(response: Response, clock: Clock, idleMs: number): Promise<Body> {
  if (response.status === 204 || !response.body) return { value: undefined };
  const reader = response.body.getReader();
  const decoder = new TextDecoder();
  let text = "";
  const until = clock.awake() + MOST_MS;
  try {
    for (;;) {
      if (clock.awake() >= until) throw new NoAnswer("the whole answer timed out");
      if (text.length > MOST_CHARS) throw new Error("the answer has no end");
      const part = await within(clock, reader.read(), idleMs, "the answer");
      if (part.done) break;
      text += decoder.decode(part.value, { stream: true });
    }
  } catch (error) {
    reader.cancel().catch(() => undefined);
    return { broken: error instanceof NoAnswer ? "timeout" : "network" };
  }
  if (text === "") return { value: undefined };
  try {
    return { value: JSON.parse(text + decoder.decode()) };
  } catch {
    return { broken: "network" };
  }
}
