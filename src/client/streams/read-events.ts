import { chunks } from "./read-chunks.ts";
import { createParser, type SseEvent } from "./sse-parser.ts";

/**
 * The events of one answer that comes piece by piece, as the onboarding's words do, until it ends or the signal says stop.
 * It isn't opened anew, as `keepStream` does with the news.
 */
export async function* readEvents(
  body: ReadableStream<Uint8Array>,
  signal: AbortSignal,
): AsyncGenerator<SseEvent> {
  const arrived: SseEvent[] = [];
  const parser = createParser((event) => arrived.push(event));
  for await (const text of chunks(body, signal)) {
    parser.push(text);
    yield* arrived.splice(0);
  }
}
