import type { BackfillView } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";

/**
 * Sends the account the meetings that were recorded here before there was one, when the page asks for it. No screen has a
 * button for that: `src/account/catch-up.ts` sends them by itself.
 */
export function createEarlierMeetings(context: WindowContext) {
  const { client } = context;
  let upload: BackfillView | null = null;

  async function start({ days }: { readonly days?: unknown }): Promise<void> {
    if (upload?.state === "running" || !context.me()) return;
    const own: BackfillView = { state: "running", done: 0, skipped: 0, failed: 0 };
    upload = own;
    context.push();
    const count = ({ done, skipped, failed }: Omit<BackfillView, "state">) => {
      Object.assign(own, { done, skipped, failed });
      if (upload === own) context.push();
    };
    try {
      const counts = await client.bridge.backfill({
        ...(typeof days === "number" && days > 0 && { days }),
        onProgress: count,
      });
      own.state = "finished";
      count(counts);
    } catch (error) {
      own.state = "failed";
      throw error;
    }
  }

  return {
    start,
    view: () => upload && { ...upload },
    forget(): void {
      upload = null;
    },
  };
}
