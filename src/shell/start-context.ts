import { attempt } from "../base/attempt.ts";
import { type ContextInput, type Contexts, readChromeProfiles, resolve } from "../context/index.ts";
import type { CalendarEvent, CallSource, WorkContext } from "../record/index.ts";

/** When the person presses Record, only the name of the application in front is known. */
const APP_BUNDLES: Record<string, Required<Pick<CallSource, "bundle" | "surface">>> = {
  "Microsoft Teams": { bundle: "com.microsoft.teams2", surface: "native" },
  "Google Chrome": { bundle: "com.google.Chrome", surface: "browser" },
};

type CallFacts = {
  source?: CallSource;
  windowTitle?: string;
  calendarEvents?: CalendarEvent[];
  callStart?: number;
};

/**
 * Which organisation a recording that starts now belongs to, by the signs of its call. That decides where its files lie, and
 * whether its text may leave the computer. Without signs, the account's choice for new meetings decides.
 */
export function createStartContext(deps: {
  contexts(): Contexts;
  /** The path of Chrome's file that names its profiles. */
  chromeLocalState(): string;
  now(): number;
}) {
  function resolveContext({
    source,
    windowTitle = "",
    calendarEvents = [],
    callStart,
  }: CallFacts): WorkContext | null {
    const input: ContextInput = {
      app: {
        name: source?.app ?? null,
        bundle: source?.bundle ?? null,
        surface: source?.surface ?? null,
      },
      windowTitle,
      calendarEvents,
      callStart: callStart ?? deps.now(),
      chromeProfiles: source?.surface === "browser" ? readChromeProfiles(deps.chromeLocalState()) : null,
    };
    return attempt(() => resolve(input, deps.contexts())) ?? null;
  }

  return {
    resolveContext,
    /** For a start by hand, of which only the application in front is known. */
    ofFrontApp(name: string): WorkContext | null {
      const known = Object.hasOwn(APP_BUNDLES, name) ? APP_BUNDLES[name] : undefined;
      return resolveContext(known ? { source: { app: name, ...known } } : {});
    },
  };
}
