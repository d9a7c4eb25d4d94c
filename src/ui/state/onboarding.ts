import type { Language } from "../../words/language.ts";

/** How the person meets others, by the server's keys. */
export const HOW_YOU_MEET = ["in_room", "teams_desktop", "other"] as const;
export type HowYouMeet = (typeof HOW_YOU_MEET)[number];

/** What the person works on; but for "other" also the interests through which follow-ups are picked. */
export const INTERESTS = [
  "product",
  "finance",
  "accounting",
  "development",
  "design",
  "business_development",
  "other",
] as const;
export type Interest = (typeof INTERESTS)[number];

/** The steps whose words the server writes. */
export const COPY_STEPS = [
  "interests",
  "orgName",
  "intro1",
  "intro2",
  "intro3",
  "organisation",
  "meet",
  "perm",
  "guestLimit",
] as const;
export type CopyStep = (typeof COPY_STEPS)[number];

export type OnboardingView = {
  /** `rule` says in English what may leave the computer. */
  organisations: { id: string; name: string; rule: string }[];
  defaultOrgId: string | null;
  howYouMeet: HowYouMeet[];
  ai: AiView | null;
  /** What the system allows the microphone. */
  mic: string | null;
  /** By step and language, as "intro1|ar". */
  copies: Record<string, OnboardingCopyEntry>;
};

/** The words of one step while they arrive. */
export type OnboardingCopyEntry = {
  status: "thinking" | "streaming" | "done" | "failed";
  question: string;
  helper: string;
  /** The length of the newest piece, which the page types in. */
  qNew: number;
  hNew: number;
  streamed: boolean;
  copy: OnboardingWords | null;
  source: "model" | "fallback" | "cache" | null;
};

/** The server's final words of a step; what is missing keeps the window's own. */
export type OnboardingWords = Partial<
  Record<"question" | "helper" | "placeholder" | "cta" | "skip" | "hint" | "eyebrow", string>
> & { labels?: Partial<Record<Interest, string>> };

/** Whether the person lets the server write their minutes, which is their personal organisation's consent. */
export type AiView = {
  /** Null: not answered yet. */
  allowed: boolean | null;
  /** Finishing the onboarding gives this answer. */
  ask: boolean;
  locked: boolean;
  /** The key under which consents are kept here. */
  org: string;
  orgId: string;
};

export type ProfileAnswers = { interests?: Interest[]; otherInterest?: string; orgName?: string };

export type OnboardingActions = {
  "onboarding:finish": ProfileAnswers & { defaultOrgId?: string | null; howYouMeet?: HowYouMeet[] };
  "onboarding:copy": { step: CopyStep; lang: Language };
  "profile:save": ProfileAnswers;
};
