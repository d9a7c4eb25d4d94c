import type { Me } from "../client/index.ts";
import type { AiView, OnboardingActions, OnboardingWords, UiState } from "../ui/index.ts";
import type { Language } from "../words/language.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type OnboardingSlice = {
  actions: Takes<keyof OnboardingActions>;
  state(shown: Shown): Pick<UiState, "onboarding">;
  forget(): void;
  /** The person has been through the welcome, here or elsewhere. */
  isWelcomed(me: Me | null): boolean;
  aiView(me: Me | null): AiView | null;
  autoAiConsent(): Promise<boolean>;
  /** The server's words for the screen after a guest's free minutes. */
  limitWords(lang: Language): OnboardingWords | null;
};

export function createOnboarding(_context: WindowContext): OnboardingSlice {
  return {
    actions: unbuilt(),
    state: () => ({ onboarding: null }),
    forget() {},
    isWelcomed: (me) => me?.user.onboarding?.done === true,
    aiView: () => null,
    autoAiConsent: async () => false,
    limitWords: () => null,
  };
}
