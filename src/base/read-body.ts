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
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return true;
      total += value.length;
      if (total > cap) return false;
      await take(value, total);
    }
  } finally {
    // After the last byte this does nothing; before it, the rest need not come.
    await reader.cancel().catch(() => {});
  }
}
