export { bridgeCohere } from "./cohere-bridge.ts";
export { askBridge, bridgeFile } from "./dictation-bridge.ts";
export { spoken } from "./heard-text.ts";
export { createLanguageRules, type LanguageRules } from "./language-rules.ts";
export { type JobTiming, LiveQueue } from "./live-queue.ts";
export { LiveStt } from "./live-stt.ts";
export { createOwnerTools } from "./owner-tools.ts";
export { LEAST_PLAUSIBLE, plausibility } from "./plausibility.ts";
export { sampleClip } from "./sample-clip.ts";
export { createSpeechHooks } from "./speech-hooks.ts";
export { createSpeechLog } from "./speech-log.ts";
export {
  type ServerHook,
  type ServerPlan,
  type SpeechLine,
  type SpeechLog,
  type SpeechPiece,
  type SpeechResult,
  Unheard,
} from "./types.ts";
export { type WhisperEngine, whisperEngine } from "./whisper-engine.ts";
