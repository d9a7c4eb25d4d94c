import { elapsed } from "../../words/live-rows.ts";
import type { FollowView } from "../state/index.ts";

type Followed = { elapsed?: unknown; follower?: Partial<FollowView["follower"]> | null };

/** The recorded seconds of a followed meeting: a device that reports nothing for a while keeps counting, not forever. */
export const followElapsed = (live: Followed | null | undefined, now: number): number =>
  elapsed(
    {
      phase: "recording",
      elapsed: Number(live?.elapsed) || 0,
      at: live?.follower?.ticking ? live.follower.at : 0,
    },
    now,
  );
