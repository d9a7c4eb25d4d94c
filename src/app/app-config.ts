import {
  boolean,
  listOf,
  number,
  oneOf,
  orNull,
  recordOf,
  type Shaped,
  string,
  tableOf,
} from "../base/shapes.ts";

/** Switches of the Windows companions: the keyboard's is off unless true, the call detection's on unless false. */
const WINDOWS_COMPANIONS = recordOf({}, { shiftHelper: boolean, callDetect: boolean });

/** Accounts appear here by their short hash only, never by their id. */
export interface AnalyticsSettings extends Shaped<typeof ANALYTICS_SETTINGS> {}
const ANALYTICS_SETTINGS = recordOf(
  {},
  {
    off: boolean,
    /** The last choice has not reached the server yet. */
    pending: boolean,
    pendingFor: orNull(string),
    acct: orNull(string),
    acctGuest: orNull(boolean),
    firstOpen: boolean,
  },
);

/**
 * What the account `of` ("" for a guest) isn't sent: the instruction and the style that it has got already, or that were
 * another person's when it signed in here. Each is kept as a digest.
 */
export interface WritingSent extends Shaped<typeof WRITING_SENT> {}
const WRITING_SENT = recordOf({ of: string }, { instruction: string, style: string });

/** What server mode keeps in the settings. */
export interface ServerSettings extends Shaped<typeof SERVER_SETTINGS> {}
const SERVER_SETTINGS = recordOf(
  {},
  {
    /** An address saved by an earlier version; a release ignores it. */
    url: string,
    /** Whether the application runs with an account; absent: as the build says. */
    enabled: boolean,
    deviceId: string,
    analytics: ANALYTICS_SETTINGS,
    firstRun: recordOf({}, { homeShown: boolean, startPressed: boolean }),
    signedOut: boolean,
    /** The account whose session this computer holds. */
    account: string,
    /** The guest whose session this computer holds; absent while an account is signed in. */
    guest: string,
    /** The account whose older meetings were uploaded. */
    backfilledFor: string,
    /** The accounts and guests who were told that the server rewrites their drafts. */
    noticedServer: listOf(string),
    /** For each account, when it confirmed the recording notice on this computer. */
    recordingNotice: tableOf(string),
    /** The account in `writingSent` and this computer have the same style: it was taken over from there, or sent. */
    styleAdopted: boolean,
    writingSent: WRITING_SENT,
    /** The person's own words for the tone of a rewrite, at most 1500 characters. */
    tone: string,
  },
);

/** What config.json may hold. An absent key has the effect named beside it. */
export const SAVED_CONFIG = recordOf(
  {},
  {
    /** The folder that exported minutes are written to. */
    meetingsDir: string,
    /** Call detection runs unless this is false. */
    autoDetect: boolean,
    /** What to do about each call application, by its rule's id. */
    callPolicy: tableOf(oneOf("never", "countdown")),
    /** When the recording notice of the countdown was acknowledged, in milliseconds. */
    consentAck: orNull(recordOf({ ts: number })),
    /** The owner's answer for each organisation: may its summaries be written on the server? */
    cloudSummary: tableOf(boolean),
    server: SERVER_SETTINGS,
    win: WINDOWS_COMPANIONS,
    /** The saved language of everything shown; absent: follow the system. */
    uiLang: oneOf("ar", "en"),
    /** The double-tap rewrite is on unless this is false. */
    toneFix: boolean,
    /** The rewrite's engine of an earlier version, used only while the rewrite has no settings of its own. */
    toneEngine: string,
    /** Restart when the code on disk changes, unless false. */
    autoRestart: boolean,
    /** Exported meetings lie by year and day; only where this is false, outside a release, first by organisation. */
    flatMeetings: boolean,
    /** The owner's vaults were built once. */
    vaultsBuilt: boolean,
    /** The version of the topic graph that was last built. */
    graphWoven: number,
    /** The one-time notice about notifications was shown. */
    notifyAsked: boolean,
    /** The speech engine of meetings outside a release; absent: "cohere", where the owner has that. */
    sttEngine: oneOf("cohere", "whisper"),
    /** The language of meetings; absent or anything else: heard from the sound. */
    sttLang: string,
    /** The recorder pill shows on the screen only if this is true. */
    showRecordingBanner: boolean,
    /** A call whose window title holds one of these words is not offered for recording. */
    denyTitleKeywords: listOf(string),
  },
);
type Saved = Shaped<typeof SAVED_CONFIG>;
type WithDefault =
  "meetingsDir" | "autoDetect" | "callPolicy" | "consentAck" | "cloudSummary" | "server" | "win";

/** The settings. One object serves the whole run: all rooms change it in place and save it through `saveCfg`. */
export type AppConfig = Saved & Required<Pick<Saved, WithDefault>>;
