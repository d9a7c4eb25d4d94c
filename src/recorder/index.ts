export { pillTap } from "./aac-tap.ts";
export { createAudioRoute } from "./audio-route.ts";
export { pillRoute } from "./audio-route-page.ts";
export { continueJs } from "./continue-page.ts";
export { DROP_JS, HOLD_JS, RELEASE_JS } from "./end-window.ts";
export { m4aInfo, sha256Of, toM4a } from "./m4a-file.ts";
export { watchRoomLevel } from "./mic-tap.ts";
export { createPauser, menuItem } from "./pause.ts";
export { pillRecorder } from "./pause-page.ts";
export { createPersonalCalls } from "./personal-calls.ts";
export {
  END_UNDO_MS,
  type EndPress,
  endPress,
  guestLimitAction,
  isTooShortManual,
  LIMITS,
} from "./recording-rules.ts";
export { markRelaunch } from "./relaunch-mark.ts";
export { trimInterrupted } from "./silence-trim.ts";
export {
  createSilenceWatch,
  type SilenceAsk,
  type SilenceView,
} from "./silence-watch.ts";
export { hintFor, STEP } from "./silence-words.ts";
export { createStayAwake } from "./stay-awake.ts";
export { createRecorder, filesOf } from "./whole-recording.ts";
