import type { Language } from "../../words/language.ts";
import type { SigninView } from "../state/index.ts";
import { capsule, home, recording } from "./home-samples.ts";
import { baseState, type Samples, sample, words } from "./sample.ts";

const signin = (lang: Language, change: Partial<SigninView>) =>
  sample(lang, {
    signedIn: false,
    view: "signin",
    me: null,
    signin: { ...baseState(lang).signin, ...change },
  });

export const signinSamples: Samples = {
  "sign-in": (lang) => signin(lang, { reason: "account" }),
  "sign-in: chosen by a guest": (lang) => signin(lang, { reason: "user", canSkip: true }),
  "sign-in: too many guests": (lang) => signin(lang, { reason: "limited", retryAfterMin: 12 }),
  "sign-in: waiting for the browser": (lang) =>
    signin(lang, { reason: "user", canSkip: true, pending: "apple" }),
  "sign-in: not offered, after a failure": (lang) => {
    const { state, ui } = signin(lang, { reason: "none", providers: { apple: false, google: false } });
    return { state: { ...state, notice: { kind: "error", code: "", text: "Something went wrong." } }, ui };
  },
  "sign-in: the account was deleted": (lang) => {
    const { state, ui } = signin(lang, { reason: "account" });
    const text =
      "Your account and its data were deleted from the server. Recordings and minutes on this computer were kept.";
    return { state: { ...state, notice: { kind: "info", code: "account_deleted", text } }, ui };
  },
  "sign-in: while this computer records": (lang) => {
    const { state, ui } = signin(lang, { reason: "user" });
    return { state: { ...state, live: recording(lang) }, ui };
  },
  "free minutes over": (lang) => {
    const say = words(lang);
    const copy = { question: say("Five good minutes", "خمس دقائق مفيدة") };
    const limitCopy = { en: copy, ar: copy };
    return signin(lang, { reason: "quota", limitReason: "timeLimit", limitCopy, canSkip: true });
  },
  "free meeting used": (lang) =>
    signin(lang, { reason: "quota", limitReason: "freeMeetingUsed", canSkip: true, pending: "google" }),
  "sign out while recording": (lang) =>
    sample(lang, {
      home: home(lang),
      live: recording(lang),
      activeMeeting: capsule(lang),
      signOutAsk: true,
    }),
};
