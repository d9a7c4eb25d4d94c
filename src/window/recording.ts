import type { RecordingActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type RecordingSlice = {
  actions: Takes<keyof RecordingActions>;
  state(shown: Shown): Pick<UiState, "recordNotice">;
  forget(): void;
};

export function createRecordingSlice(_context: WindowContext): RecordingSlice {
  return { actions: unbuilt(), state: () => ({ recordNotice: null }), forget() {} };
}
