import { isGuest, type Me, orgGate } from "../../client/index.ts";
import type { AiView } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";
import { failureCode } from "../notices.ts";

/**
 * Whether the server may write the minutes of the person's own meetings: what the account answered, or is still to be asked.
 * Null without a personal organisation.
 */
export function aiView(me: Me | null): AiView | null {
  const org = me?.organisations.find(({ kind }) => kind === "personal");
  if (!me || !org) return null;
  const answers: unknown[] = [org.consent, me.user.aiConsent?.allowed];
  const answer = answers.find((said): said is boolean => typeof said === "boolean");
  const isOpen = orgGate(org).gate === "open";
  const locked = org.overridable === false;
  return {
    allowed: answer ?? (isOpen || null),
    ask: answer === undefined && !isOpen && !locked,
    locked,
    org: org.slug || org.id,
    orgId: org.id,
  };
}

/** The person's yes to minutes that the server writes. The last step of the onboarding says that it gives this yes. */
export function createAiConsent({ client, store, me, log }: WindowContext) {
  function allow({ org }: AiView): boolean {
    try {
      client.bridge.consentVia(org, "onboarding");
      store.setCloud(org, true);
      return true;
    } catch (error) {
      log("ai-consent-failed", { code: failureCode(error) });
      return false;
    }
  }

  return {
    allow,
    /** Gives this yes for an account that finished the onboarding when it didn't say so yet. */
    async auto(): Promise<boolean> {
      const now = me();
      const view = aiView(now);
      if (!view?.ask || isGuest(now) || now?.user.onboarding?.done !== true) return false;
      log("ai-consent-auto");
      return allow(view);
    },
  };
}
