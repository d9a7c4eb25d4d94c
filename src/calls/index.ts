export {
  type AppRule,
  type CallPolicy,
  type CallRules,
  type CallTimings,
  REC_QUIET_MS,
  readCallRules,
  recordingRules,
} from "./call-rules.ts";
export { type CompiledApp, type CompiledRules, compileRules, fitsAny } from "./compile-rules.ts";
