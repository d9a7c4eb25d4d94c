import type { Language } from "../../words/language.ts";
import type { UiState } from "../state/ui-state.ts";

/** All that the app window's page reaches of the main process. */
export type WindowBridge = {
  /** Hears every state of the window; answers how to stop hearing. */
  on(run: (state: UiState) => void): () => void;
  /** Names of 64 characters and more go nowhere. */
  send(action: string, payload?: unknown): void;
  /** The language that the main process decided on when it made this window. */
  lang: Language | undefined;
};

/** The names under which the main process and the bridge hear each other. */
export const STATE_CHANNEL = "ui:state";
export const ACTION_CHANNEL = "ui:action";
/** The longest action name that reaches the main process. */
export const ACTION_NAME_MAX = 63;
