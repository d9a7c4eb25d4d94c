import { briefMemoryCleaner } from "./brief-memory.ts";

/** So much may pass before its memory is freed: twice as many bytes, since the connection has a copy of its own. */
const CLEAN_EVERY = 4 * 1024 * 1024;

/**
 * Reads a body as it arrives, without ever holding more than a chunk. The first byte beyond `cap` ends the transfer
 * and is given to nobody: the answer then is false.
 */
export async function readBody(
  body: ReadableStream<Uint8Array>,
  cap: number,
  take: (chunk: Uint8Array, total: number) => unknown,
): Promise<boolean> {
  const reader = body.getReader();
  let total = 0;
  let clean: (() => void) | undefined;
  let cleanAt = CLEAN_EVERY;
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return true;
      total += value.length;
      if (total > cap) return false;
      await take(value, total);
      if (total >= cleanAt) {
        clean ??= briefMemoryCleaner();
        clean();
        cleanAt = total + CLEAN_EVERY;
      }
    }
  } finally {
    // After the last byte this does nothing; before it, the rest need not come.
    await reader.cancel().catch(() => {});
  }
}
