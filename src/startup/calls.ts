import { readCallRules } from "../calls/index.ts";
import { createPersonalCalls } from "../recorder/index.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/** A private call pauses the recording of the room that it is taken in. */
export function addCalls({ platform, brand, cfg, clock, log }: Run, { recording: { pauser } }: Parts) {
  const personalCalls = createPersonalCalls({
    rules: readCallRules(platform.callRulesFile(), brand.releaseBundleId, log.warn),
    config: cfg,
    clock,
    onStart: pauser.callStarted,
    onEnd: pauser.callEnded,
  });
  return {
    /** Takes every line of the call-detection companion. */
    onLine: personalCalls.onLine,
    stop: personalCalls.stop,
  };
}
