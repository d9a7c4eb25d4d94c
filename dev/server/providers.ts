import { createHash, randomBytes } from "node:crypto";
import type { Identity } from "./people.ts";
import { type Call, Refusal, Reply, type Routes } from "./route.ts";

export const GOOGLE_PATHS = { authorize: "/google/authorize", token: "/google/token" };

/** Who is at the browser, or the error with which it comes back. */
type Visitor = Identity | { error: string };

/** Where the application listens for its browser. */
const LOOPBACK = /^http:\/\/127\.0\.0\.1:\d+\/cb$/;

export type Providers = ReturnType<typeof createProviders>;

/** Google's sign-in and Apple's, without their pages: the browser comes straight back. */
export function createProviders(first: Identity) {
  let visitor: Visitor = first;
  /** One-time codes and Google's id tokens. */
  const grants = new Map<string, { identity: Identity; challenge?: string; redirect?: string }>();

  function grant(given: { identity: Identity; challenge?: string; redirect?: string }): string {
    const code = randomBytes(18).toString("base64url");
    grants.set(code, given);
    return code;
  }

  function takeGrant(code: unknown) {
    const given = grants.get(String(code));
    grants.delete(String(code));
    return given;
  }

  function sendBack(redirect: string | undefined, state: string | undefined, challenge?: string): Reply {
    if (!redirect || !LOOPBACK.test(redirect)) throw new Refusal(400, "bad_request", { field: "redirect" });
    const query = new URLSearchParams({ state: state ?? "" });
    if ("error" in visitor) query.set("error", visitor.error);
    else query.set("code", grant({ identity: visitor, redirect, ...(challenge && { challenge }) }));
    return new Reply(302, undefined, { location: `${redirect}?${query}` });
  }

  const routes: Routes<Call> = {
    [`GET ${GOOGLE_PATHS.authorize}`]: ({ query }) => {
      if (query.response_type !== "code" || query.code_challenge_method !== "S256")
        throw new Refusal(400, "bad_request");
      return sendBack(query.redirect_uri, query.state, query.code_challenge);
    },
    [`POST ${GOOGLE_PATHS.token}`]: ({ body }) => {
      const form = body as Record<string, string | undefined>;
      const given = takeGrant(form.code);
      const challenge = createHash("sha256")
        .update(form.code_verifier ?? "")
        .digest("base64url");
      const isValid =
        given &&
        form.client_secret &&
        form.grant_type === "authorization_code" &&
        given.challenge === challenge &&
        given.redirect === form.redirect_uri;
      return isValid
        ? { id_token: grant({ identity: given.identity }) }
        : new Reply(400, { error: "invalid_grant" });
    },
    "GET /v1/auth/apple/start": ({ query }) => sendBack(query.redirect, query.state),
  };

  return {
    routes,
    /** Whom an id token or a one-time code stands for. It works once. */
    identityOf(code: unknown): Identity {
      const given = takeGrant(code);
      if (!given) throw new Refusal(401, "unauthorized");
      return given.identity;
    },
    signInAs(next: Visitor): void {
      visitor = next;
    },
  };
}
