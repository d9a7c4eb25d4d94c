import type { Api } from "../api/api.ts";
import { failure } from "../api/api-error.ts";

export type InSession = ReturnType<typeof oneSession>;

/**
 * Keeps a work of several calls with the account it began for: once somebody else has signed in, nothing more is
 * sent, and an answer that still arrives counts for nothing.
 */
export function oneSession(api: Pick<Api, "generation">) {
  const begunUnder = api.generation;
  const mustStillBe = () => {
    if (api.generation !== begunUnder) throw failure("session_changed");
  };
  return async <Answer>(ask: () => Promise<Answer>): Promise<Answer> => {
    mustStillBe();
    const [answer] = await Promise.allSettled([ask()]);
    mustStillBe();
    if (answer.status === "rejected") throw answer.reason;
    return answer.value;
  };
}
