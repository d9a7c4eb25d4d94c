import type { RecorderPage } from "./page/recorder.ts";

/**
 * The functions of the recorder page's object, `recorder`, as the main process calls them: as if a person had pressed
 * something, in the order in which they are sent. They answer null when there is no page, when the function fails, and
 * when no answer comes in time.
 */
export type PageCalls = {
  [Name in keyof RecorderPage]: (
    ...args: Parameters<RecorderPage[Name]>
  ) => Promise<Awaited<ReturnType<RecorderPage[Name]>> | null>;
};

/** Longer than the microphone watch's own patience, which must be the one to notice that a page hangs. */
const LIMIT_MS = 10_000;
/**
 * The person may have to allow the microphone first, and frames whose answer came too late would be missing from the
 * recording's file.
 */
const PATIENT_MS = 60_000;
const PATIENT: readonly string[] = ["begin", "goOn", "drainTap", "stopTap"] satisfies (keyof RecorderPage)[];

/** `run` runs a line of script in the page of the moment. */
export function pageCalls(run: (script: string, limitMs: number) => Promise<unknown>): PageCalls {
  const call =
    (name: string) =>
    (...args: unknown[]) =>
      run(
        `recorder.${name}(${args.map((arg) => JSON.stringify(arg)).join(", ")})`,
        PATIENT.includes(name) ? PATIENT_MS : LIMIT_MS,
      );
  return new Proxy({} as PageCalls, { get: (_, name) => call(String(name)) });
}
