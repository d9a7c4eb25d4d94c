import type { Me } from "../../client/api/account-shapes.ts";
import type { Language } from "../../words/language.ts";
import type { OrganisationView, UiState, WindowOs, WindowUi } from "../state/index.ts";

/** What one picture of the window is drawn from. */
export type Sample = { state: UiState; ui: WindowUi & { now: number; print?: boolean } };
/** By what they show; each with its data in the window's language. */
export type Samples = Record<string, (lang: Language) => Sample>;

/** Wednesday, 25 November 2026, 14:02, wherever the computer stands. */
export const NOW = new Date(2026, 10, 25, 14, 2).getTime();

/** A moment of that autumn in the computer's own time zone: `at("11-24", "13:30")`. */
export function at(monthAndDay: string, time: string, year = 2026): string {
  const [month, day] = monthAndDay.split("-").map(Number);
  const [hour, minute] = time.split(":").map(Number);
  return new Date(year, month! - 1, day, hour, minute).toISOString();
}

/** Picks the text of one language: `const say = words(lang); say("Plan", "خطة")`. */
export const words =
  (lang: Language) =>
  (english: string, arabic: string): string =>
    lang === "ar" ? arabic : english;

export const organisations = (lang: Language): OrganisationView[] => {
  const say = words(lang);
  return [
    {
      id: "o1",
      slug: "orrin",
      name: say("Orrin", "أورين"),
      kind: "company",
      role: "admin",
      gate: "open",
      shareOutside: true,
    },
    {
      id: "o2",
      slug: "quorvan",
      name: say("Quorvan", "كورفان"),
      kind: "company",
      role: "member",
      gate: "local",
    },
    { id: "o3", slug: "personal", name: "Personal", kind: "personal", role: "member", gate: "open" },
  ];
};

export const account = (lang: Language): Me => ({
  user: {
    id: "u1",
    kind: "user",
    email: "maha@orrin.example",
    displayName: words(lang)("Maha Alharbi", "مها الحربي"),
    providers: ["apple"],
    interests: ["finance", "product"],
  },
  organisations: [],
});

/** Signed in, at Home, with nothing to show yet. */
export const baseState = (lang: Language): UiState => ({
  v: 1,
  cardAck: [],
  cardFailed: [],
  signedIn: true,
  me: account(lang),
  view: "home",
  notice: null,
  update: null,
  engine: null,
  perms: null,
  lang: { choice: lang, device: lang, ui: lang },
  activeMeeting: null,
  signin: {
    pending: null,
    reason: null,
    providers: { apple: true, google: true },
    canSkip: false,
    guestMeetingsLeft: null,
    limitReason: null,
    limitCopy: null,
  },
  recordNotice: null,
  signOutAsk: false,
  home: { youOwe: [], recent: [], total: null, liveNow: [] },
  viewOrg: null,
  share: null,
  shareNote: null,
  recap: null,
  meetings: null,
  search: null,
  live: null,
  meeting: null,
  onboarding: null,
  settings: {
    sharingSaveFailed: null,
    organisations: organisations(lang),
    devices: [],
    account: null,
    ai: null,
    backfill: null,
    canTurnOff: false,
    canDeleteAccount: true,
    deleteAccount: null,
    writing: { available: true, loaded: true, tone: "", saving: false, error: null, saved: false, max: 1500 },
  },
});

/** The page's own record as it stands after loading. */
export const baseUi = (lang: Language, os: WindowOs = "mac"): Sample["ui"] => ({
  os,
  lang,
  reduce: false,
  tab: null,
  flagged: {},
  fold: {},
  reasonsFor: null,
  ob: null,
  unsaved: { words: {} },
  sideMin: false,
  org: null,
  opt: { liked: {}, asked: {}, hold: {} },
  press: { down: false, at: 0 },
  newAbove: 0,
  indexRows: 24,
  dragHelp: false,
  now: NOW,
});

export const sample = (
  lang: Language,
  state: Partial<UiState> = {},
  ui: Partial<Sample["ui"]> = {},
): Sample => ({ state: { ...baseState(lang), ...state }, ui: { ...baseUi(lang), ...ui } });
