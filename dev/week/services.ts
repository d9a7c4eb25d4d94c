/** Where people meet, and what their window says after the call. */
export type Service = { app: string; title(n: number): string; left?: string; inCalendar: boolean };

const CHROME = "com.google.Chrome";
const SAFARI = "com.apple.Safari";
const FIREFOX = "org.mozilla.firefox";
export const TEAMS = "com.microsoft.teams2";
export const WHATSAPP = "net.whatsapp.WhatsApp";

/** A browser's window has the title of the tab that is looked at. */
export const BROWSERS = [CHROME, SAFARI, FIREFOX];
/** The tray names these, each with an own "Never". */
export const IN_TRAY: Record<string, string> = {
  [TEAMS]: "Teams",
  "us.zoom.xos": "Zoom",
  "com.cisco.webex": "Webex",
  "com.tinyspeck.slackmacgap": "Slack",
  [CHROME]: "Google Meet / Teams in Chrome",
};
/** Whoever mutes here lets go of the microphone; elsewhere the call keeps it. */
export const FREE_WHEN_MUTED = [TEAMS, SAFARI, FIREFOX];

const meetCode = (n: number) =>
  `abc-defg-${[n / 676, n / 26, n].map((at) => String.fromCharCode(97 + (at % 26))).join("")}`;

/** Its pages keep their titles; those of others may change in the midst of a call. */
export const keepsTitle = ({ title }: Service) => title(0).startsWith("Meet - ");

/** All its calls have one name. */
export const isNameless = ({ title }: Service) => title(0) === title(1);

export const SERVICES: Record<string, Service> = {
  zoom: { app: "us.zoom.xos", title: () => "Zoom Meeting", inCalendar: true },
  teams: { app: TEAMS, title: (n) => `Review ${n} | Microsoft Teams`, inCalendar: true },
  webex: { app: "com.cisco.webex", title: () => "Webex Meeting", inCalendar: true },
  slack: { app: "com.tinyspeck.slackmacgap", title: () => "Huddle: design", inCalendar: false },
  meet: { app: CHROME, title: (n) => `Meet - ${meetCode(n)}`, left: "Google Meet", inCalendar: true },
  "meet-in-safari": {
    app: SAFARI,
    title: (n) => `Meet - ${meetCode(n)}`,
    left: "Google Meet",
    inCalendar: true,
  },
  "named-meet": {
    app: FIREFOX,
    title: (n) => `Meet - ${n}. ${["Weekly - Search", "Hiring | Notion", "Budget - Excel"][n % 3]}`,
    left: "Google Meet",
    inCalendar: true,
  },
  "teams-in-a-browser": {
    app: CHROME,
    title: (n) => `Review ${n} | Microsoft Teams`,
    left: "Calendar | Microsoft Teams",
    inCalendar: true,
  },
  "zoom-in-a-browser": { app: CHROME, title: () => "Zoom Meeting", left: "Zoom", inCalendar: true },
  jitsi: { app: SAFARI, title: (n) => `Room ${n} | Jitsi Meet`, left: "Jitsi", inCalendar: true },
};

/** What else people do at the computer, with how long it lasts in seconds. */
export type Aside = {
  kind: "private" | "aside" | "music";
  app: string;
  title: string;
  microphone: boolean;
  speaker: boolean;
  lasts: [least: number, most: number];
};

const inTab = (title: string, microphone: boolean) => ({ app: CHROME, title, microphone, speaker: true });
const onWhatsApp = { kind: "private", app: WHATSAPP, title: "WhatsApp", microphone: true } as const;

export const ASIDES = {
  "voice-note": { ...onWhatsApp, speaker: false, lasts: [3, 30] },
  family: { ...onWhatsApp, speaker: true, lasts: [60, 500] },
  "last-words-at-home": { ...onWhatsApp, speaker: true, lasts: [30, 280] },
  "long-family": { ...onWhatsApp, speaker: true, lasts: [1830, 2400] },
  ring: {
    kind: "music",
    app: TEAMS,
    title: "Omar Haddad | Microsoft Teams",
    microphone: false,
    speaker: true,
    lasts: [10, 30],
  },
  "room-talk": {
    kind: "aside",
    app: "",
    title: "",
    microphone: false,
    speaker: false,
    lasts: [10, 400],
  },
  film: { kind: "aside", ...inTab("A film - Video", false), lasts: [120, 2400] },
  dictation: { kind: "aside", ...inTab("Notes - Google Docs", true), speaker: false, lasts: [20, 240] },
  "family-in-a-tab": { kind: "aside", ...inTab("WhatsApp", true), lasts: [60, 900] },
  "family-beside-mail": {
    kind: "aside",
    ...inTab("Sara is inviting you to a scheduled Zoom meeting - sara@example.com - Gmail", true),
    lasts: [60, 900],
  },
  songs: { kind: "music", ...inTab("Songs", false), lasts: [600, 7200] },
} satisfies Record<string, Aside>;

export type AsideName = keyof typeof ASIDES;
