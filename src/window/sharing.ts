import type { SharingActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Sharing = {
  actions: Takes<keyof SharingActions>;
  state(shown: Shown): Pick<UiState, "share" | "shareNote" | "sharedAsk">;
  forget(): void;
  /** Fails for a meeting that somebody shared with the account: it may only be read. */
  refuseShared(id: string): void;
  /** The server has no sharing. */
  isOff(): boolean;
  /** Whether a failure means that somebody withdrew this meeting; it then leaves every list, and the person is told. */
  dropIfGone(id: string, error: unknown): boolean;
  /** Nothing is shared with the account any more. */
  dropAllShared(): void;
  /** The account's event stream tells of a share. */
  onShareChanged(change: { id: string; shared: boolean; filed?: true }): void;
  /** Tells the person of new shares, once each and never during a meeting. */
  notifyShares(): Promise<void>;
  /** The same for those that a meeting held back, in a later turn and one pass at a time. */
  notifyHeldBack(): void;
  clearNote(): void;
  /** The organisation whose sharing switch could not be saved. */
  saveFailure(): string | null;
  clearSaveFailure(): void;
};

/** Who may read a meeting's minutes, and what others shared with the account. */
export function createSharing(_context: WindowContext): Sharing {
  return {
    actions: unbuilt(),
    state: () => ({ share: null, shareNote: null }),
    forget() {},
    refuseShared() {},
    isOff: () => false,
    dropIfGone: () => false,
    dropAllShared() {},
    onShareChanged() {},
    notifyShares: async () => {},
    notifyHeldBack() {},
    clearNote() {},
    saveFailure: () => null,
    clearSaveFailure() {},
  };
}
