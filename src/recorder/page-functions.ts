import type { RecorderPage } from "./page/recorder.ts";
import { isTrue, lossIn, micOf, reopenedIn, secondsIn, tapChunkIn, tapStartIn } from "./page-answers.ts";

const LIMIT_MS = 8000;
/**
 * The person may have to allow the microphone first, and frames whose answer came too late would be missing from the
 * recording's file.
 */
const PATIENT_MS = 60_000;

/**
 * The functions of the recorder page, as the main process calls them: as if a person had pressed something, in the order in
 * which they are called. `run` runs a line of script in the page of the moment; it answers null when there is no page, when
 * the function fails, and when no answer comes in time.
 */
export function pageFunctions(run: (script: string, limitMs: number) => Promise<unknown>) {
  const call =
    <Name extends keyof RecorderPage, Answer>(
      name: Name,
      read: (answer: unknown) => Answer,
      limitMs = LIMIT_MS,
    ) =>
    async (...args: Parameters<RecorderPage[Name]>): Promise<Answer> =>
      read(await run(`recorder.${name}(${args.map((arg) => JSON.stringify(arg)).join(", ")})`, limitMs));
  const nothing = () => {};

  return {
    begin: call("begin", isTrue, PATIENT_MS),
    goOn: call("goOn", isTrue, PATIENT_MS),
    finish: call("finish", nothing),
    setSource: call("setSource", nothing),
    pause: call("pause", isTrue),
    resume: call("resume", isTrue),
    holdEnd: call("holdEnd", isTrue),
    releaseEnd: call("releaseEnd", secondsIn),
    dropEnd: call("dropEnd", secondsIn),
    checkMicrophone: call("checkMicrophone", lossIn),
    reopenMicrophone: call("reopenMicrophone", reopenedIn),
    keepSystemSound: call("keepSystemSound", nothing),
    showStopped: call("showStopped", nothing),
    clearStopped: call("clearStopped", nothing),
    startTap: call("startTap", tapStartIn, PATIENT_MS),
    drainTap: call("drainTap", tapChunkIn, PATIENT_MS),
    stopTap: call("stopTap", tapChunkIn, PATIENT_MS),
    roomLevel: call("roomLevel", micOf),
  };
}

export type PageFunctions = ReturnType<typeof pageFunctions>;
