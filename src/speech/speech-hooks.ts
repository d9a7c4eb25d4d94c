import type { DiagHook, ServerHook } from "./types.ts";

export type SpeechHooks = ReturnType<typeof createSpeechHooks>;

/** What later rooms hang on transcription once they run: the maker's server, and diagnostics. */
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
