import type { RecapActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Recap = {
  actions: Takes<keyof RecapActions>;
  /** The sheet closes once its minutes are no longer on screen. */
  state(shown: Shown): Pick<UiState, "recap">;
  forget(): void;
};

/** The message that goes out after a meeting. */
export function createRecap(_context: WindowContext): Recap {
  return { actions: unbuilt(), state: () => ({ recap: null }), forget() {} };
}
