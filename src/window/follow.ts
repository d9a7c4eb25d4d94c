import type { Meeting } from "../client/index.ts";
import type { FollowActions, FollowView } from "../ui/index.ts";
import type { Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Follow = {
  actions: Takes<keyof FollowActions>;
  forget(): void;
  /** Shows a meeting while another device records it. `any`: also one that Home doesn't show. */
  openFollow(id: string, given?: { meeting?: Meeting; any?: boolean }): Promise<void>;
  stopFollow(): void;
  isFollowing(): boolean;
  /** The meeting that is followed now. */
  isFollow(id: string | null): boolean;
  followView(): FollowView | null;
  /** Listens to what the account's other devices do; Home calls it after each read. */
  watchAccount(): void;
  /** Looks for what changed elsewhere: at this meeting, or at everything. */
  scheduleChange(id?: string): void;
};

export function createFollow(_context: WindowContext): Follow {
  return {
    actions: unbuilt(),
    forget() {},
    openFollow: async () => {},
    stopFollow() {},
    isFollowing: () => false,
    isFollow: () => false,
    followView: () => null,
    watchAccount() {},
    scheduleChange() {},
  };
}
