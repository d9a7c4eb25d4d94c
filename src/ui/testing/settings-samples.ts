import type { Language } from "../../words/language.ts";
import type { DeleteAccountView, SettingsView } from "../state/index.ts";
import { home } from "./home-samples.ts";
import { baseState, type Sample, type Samples, sample, words } from "./sample.ts";

const settings = (lang: Language, change: Partial<SettingsView> = {}): SettingsView => {
  const say = words(lang);
  return {
    ...baseState(lang).settings,
    devices: [
      {
        id: "d1",
        name: say("Maha’s laptop", "حاسب مها"),
        platform: "macos",
        current: true,
        lastSeenAt: "2026-11-25",
      },
      { id: "d2", name: say("Maha’s phone", "هاتف مها"), platform: "ios", lastSeenAt: "2026-11-24" },
    ],
    account: {
      guest: false,
      name: say("Maha Alharbi", "مها الحربي"),
      email: "maha@orrin.example",
      provider: "apple",
      meetingsLeft: null,
    },
    writing: {
      available: true,
      loaded: true,
      tone: say("Concise and warm.", "موجز وودود."),
      saving: false,
      error: null,
      saved: true,
      max: 1500,
    },
    analytics: { on: true },
    ontime: { enabled: true, digest: false, quietStart: "22:00", quietEnd: "07:00", failed: null },
    ...change,
  };
};

const everyGroup = Object.fromEntries(
  ["language", "account", "recording", "ontime", "writing", "work", "privacy", "about"].map((key) => [
    key,
    true,
  ]),
);

const view = (lang: Language, change: Partial<SettingsView> = {}, ui: Partial<Sample["ui"]> = {}): Sample =>
  sample(
    lang,
    {
      view: "settings",
      home: home(lang),
      settings: settings(lang, change),
      perms: {
        os: ui.os ?? "mac",
        microphone: "granted",
        screen: "denied",
        screenRestart: false,
        busy: { microphone: false, screen: false },
        model: { state: "downloading", pct: 37, canStart: false },
      },
      engine: { state: "downloading", pct: 37, text: "Downloading speech package 37%", problem: false },
    },
    ui,
  );

const deleting = (lang: Language, change: Partial<DeleteAccountView>): Sample =>
  view(lang, { deleteAccount: { step: "reason", pick: null, working: false, error: null, ...change } });

export const settingsSamples: Samples = {
  settings: (lang) => view(lang),
  "settings: all groups open": (lang) => view(lang, {}, { setOpen: everyGroup }),
  "settings: on Windows, a guest": (lang) =>
    view(
      lang,
      {
        account: { guest: true, name: "", email: "", provider: null, meetingsLeft: 1 },
        devices: [],
        canDeleteAccount: false,
      },
      { os: "win", setOpen: everyGroup },
    ),
  "settings: what could not be saved": (lang) =>
    view(
      lang,
      {
        sharingSaveFailed: "o1",
        writing: { ...settings(lang).writing, saved: false, error: "Something went wrong." },
        ontime: { enabled: true, digest: true, quietStart: "22:00", quietEnd: "07:00", failed: "quiet" },
      },
      {
        setOpen: everyGroup,
        unsaved: {
          words: {
            "settings||tone|tone": words(lang)("Warm.", "ودود."),
            "settings||work|interests.design": "on",
          },
        },
      },
    ),
  "delete account: why": (lang) => deleting(lang, { pick: "privacy" }),
  "delete account: confirm": (lang) => deleting(lang, { step: "confirm", error: "Type DELETE to confirm." }),
  "delete account: working": (lang) => deleting(lang, { step: "confirm", working: true }),
};
