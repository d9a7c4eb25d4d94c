import assert from "node:assert/strict";

/** Waits for what a real process, server or file brings about; fails when it never comes. */
export async function until(holds: () => boolean, what: string): Promise<void> {
  for (const end = Date.now() + 20_000; !holds(); ) {
    assert.ok(Date.now() < end, `waited for ${what}`);
    await new Promise((done) => setTimeout(done, 10));
  }
}
