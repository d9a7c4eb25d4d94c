import type { LogEvent } from "../../base/log.ts";
import { createTurns } from "../../base/turns.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { ConsentVia } from "../api/account-endpoints.ts";
import type { Me, Organisation } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import { thisSession } from "../api/this-session.ts";
import { orgBySlug, withConsent } from "../mapping/consent-gates.ts";

type ConsentDeps = {
  api: Pick<Api, "generation" | "setConsent">;
  getMe(): Me | null;
  setMe(me: Me): void;
  log: LogEvent;
};

/** Carries the owner's answers, whether an organisation's meetings may go to the server, to the account. */
export function createConsent({ api, getMe, setMe, log }: ConsentDeps) {
  const inTurn = createTurns();
  /** The owner's latest answers of this run, by organisation. */
  const answers = new Map<string, boolean>();
  let hint: { slug: string; via: ConsentVia } | undefined;

  async function tell(org: Organisation, allow: boolean, via?: ConsentVia): Promise<void> {
    const inSession = thisSession(api);
    const answered = await inTurn(() => inSession(() => api.setConsent(org.id, allow, via)));
    const me = getMe();
    // The owner may have answered otherwise since: an old yes must not open the gate again.
    if (!me || (answers.get(org.slug) ?? allow) !== allow) return;
    const organisations = me.organisations.map((one) => (one.id === org.id ? { ...one, ...answered } : one));
    setMe({ ...me, organisations });
  }

  return {
    /** Where the next answer for this organisation is given. */
    consentVia(slug: string, via: ConsentVia): void {
      hint = { slug, via };
    },
    async onConsent(slug: string, allow: boolean): Promise<void> {
      const via = hint?.slug === slug ? hint.via : undefined;
      hint = undefined;
      const me = getMe();
      const org = orgBySlug(me, slug);
      if (!me || !org) return;
      answers.set(slug, allow);
      // Before anything is sent: the next look at the gate already counts on it.
      setMe(withConsent(me, slug, allow));
      try {
        await tell(org, allow, via);
      } catch (error) {
        log("consent-failed", { code: codeOf(error) });
        const now = getMe();
        if (now && codeOf(error) === "policy_closed") setMe(withConsent(now, slug, false));
      }
    },
    /** Tells the account what was answered here while it could not hear. */
    async syncConsent(store: Meetings): Promise<void> {
      for (const [slug, allow] of Object.entries(store.cloudAnswers)) {
        const org = orgBySlug(getMe(), slug);
        if (!org || org.consent === allow) continue;
        try {
          await tell(org, allow);
        } catch (error) {
          log("consent-sync-failed", { code: codeOf(error) });
        }
      }
    },
  };
}
