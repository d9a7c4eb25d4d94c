import type { DiagHook, ServerHook } from "./types.ts";

export type SpeechHooks = ReturnType<typeof createSpeechHooks>;

/** What start-up connects to transcription once it is made: the maker's server, and diagnostics. */
export function createSpeechHooks() {
  let server: ServerHook | undefined;
  let diag: DiagHook | undefined;
  return {
    setServerHook(hook: ServerHook) {
      server = hook;
    },
    setDiagHook(hook: DiagHook) {
      diag = hook;
    },
    serverHook: () => server,
    diagHook: () => diag,
  };
}
