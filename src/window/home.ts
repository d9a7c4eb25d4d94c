import type { Home } from "../client/index.ts";
import type { HomeActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type HomeSlice = {
  actions: Takes<keyof HomeActions>;
  state(shown: Shown): Pick<UiState, "home" | "viewOrg" | "search">;
  forget(): void;
  /** Reads Home again, one read at a time. A quiet one shows no failure. */
  refreshHome(quiet?: boolean): Promise<void>;
  /** Home as the server last gave it; deletions and withdrawn shares change it in place. */
  page(): Home | null;
  /** How many meetings others have shared with the account. */
  sharedTotal(): number;
  /** The organisation that the window shows, "shared", or null for everything. */
  viewOrg(): string | null;
  /** Answers whether that changed anything. */
  setViewOrg(id: string | null): Promise<boolean>;
};

/** Home, the organisation that the window shows, and the search. */
export function createHome(_context: WindowContext): HomeSlice {
  return {
    actions: unbuilt(),
    state: () => ({
      home: { youOwe: [], recent: [], total: null, liveNow: [] },
      viewOrg: null,
      search: null,
    }),
    forget() {},
    refreshHome: async () => {},
    page: () => null,
    sharedTotal: () => 0,
    viewOrg: () => null,
    setViewOrg: async () => false,
  };
}
