import type { Api } from "./api.ts";
import { failure } from "./api-error.ts";

export type InSession = ReturnType<typeof thisSession>;

/**
 * Calls that belong to the session of now. An answer that arrives under another one, good or bad, belongs to
 * another account: the call has failed, and the next one isn't sent.
 */
export function thisSession(api: Pick<Api, "generation">) {
  const session = api.generation;
  const check = () => {
    if (api.generation !== session) throw failure("session_changed");
  };
  return async <Answer>(call: () => Promise<Answer>): Promise<Answer> => {
    check();
    const outcome = await call().then(
      (answer) => ({ answer }),
      (error: unknown) => ({ error }),
    );
    check();
    if ("error" in outcome) throw outcome.error;
    return outcome.answer;
  };
}
