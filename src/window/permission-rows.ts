import type { PermissionActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type PermissionRows = {
  actions: Takes<keyof PermissionActions>;
  state(shown: Shown): Pick<UiState, "perms">;
  forget?(): void;
  /** The rows on screen are no longer true. */
  hasChanged(): boolean;
};

export function createPermissionRows(_context: WindowContext): PermissionRows {
  return { actions: unbuilt(), state: () => ({ perms: null }), hasChanged: () => false };
}
