import type { DiagHook, ServerHook } from "./types.ts";

export type SpeechHooks = ReturnType<typeof createSpeechHooks>;

/** What later rooms hang on transcription once they run: the maker's server, and diagnostics. */
export function createSpeechHooks() {
  let server: ServerHook | undefined;
  let diag: DiagHook | undefined;
  return {
    /** Anything without a plan takes the hook away. */
    setServerHook(hook: Partial<ServerHook> | null | undefined) {
      server = typeof hook?.plan === "function" ? (hook as ServerHook) : undefined;
    },
    setDiagHook(hook: DiagHook | null | undefined) {
      diag = hook ?? undefined;
    },
    serverHook: () => server,
    diagHook: () => diag,
  };
}
