import type { Language } from "../../words/language.ts";
import type { OnboardingDraft, OnboardingView } from "../state/index.ts";
import { type Sample, type Samples, sample } from "./sample.ts";

const step = (lang: Language, index: number, draft: Partial<OnboardingDraft> = {}): Sample => {
  const onboarding: OnboardingView = {
    organisations: [{ id: "o3", name: "Personal", rule: "" }],
    defaultOrgId: "o3",
    howYouMeet: [],
    ai: { allowed: null, ask: true, locked: false, org: "personal", orgId: "o3" },
    mic: "not-determined",
    copies: {},
  };
  const ob: OnboardingDraft = {
    step: index,
    org: "o3",
    meet: { in_room: true },
    interests: { finance: true, other: true },
    other: "",
    played: {},
    ...draft,
  };
  return sample(
    lang,
    {
      view: "onboarding",
      onboarding,
      perms: {
        os: "mac",
        microphone: "denied",
        screen: "not-determined",
        screenRestart: false,
        busy: { microphone: false, screen: false },
        model: { state: "downloading", pct: 12, canStart: false },
      },
    },
    { ob },
  );
};

export const onboardingSamples: Samples = {
  "onboarding 1: intro": (lang) => step(lang, 0),
  "onboarding 2: ask": (lang) => step(lang, 1),
  "onboarding 3: minutes": (lang) => step(lang, 2),
  "onboarding 4: interests": (lang) => step(lang, 3, { played: { interests: true } }),
  "onboarding 5: meet": (lang) => step(lang, 4, { played: { meet: true } }),
  "onboarding 6: listen": (lang) => step(lang, 5, { played: { listen: true } }),
};
