type Service = { app: string; title(n: number): string; left?: string; inCalendar: boolean };

export const CHROME = "com.google.Chrome";
export const TEAMS = "com.microsoft.teams2";
export const WHATSAPP = "net.whatsapp.WhatsApp";

/** What a person looks at while they call home in another tab. */
export const INVITATION = "Sara is inviting you to a scheduled Zoom meeting - sara@example.com - Gmail";

/** Where people meet, and what the window says after the call. */
export const SERVICES: Record<string, Service> = {
  zoom: { app: "us.zoom.xos", title: () => "Zoom Meeting", inCalendar: true },
  teams: { app: TEAMS, title: (n) => `Review ${n} | Microsoft Teams`, inCalendar: true },
  webex: { app: "com.cisco.webex", title: () => "Webex Meeting", inCalendar: true },
  slack: { app: "com.tinyspeck.slackmacgap", title: () => "Huddle: design", inCalendar: false },
  meet: {
    app: CHROME,
    title: (n) =>
      `Meet - abc-defg-${[n / 676, n / 26, n].map((at) => String.fromCharCode(97 + (at % 26))).join("")}`,
    left: "Google Meet",
    inCalendar: true,
  },
  "teams in a browser": {
    app: CHROME,
    title: (n) => `Review ${n} | Microsoft Teams`,
    left: "Calendar | Microsoft Teams",
    inCalendar: true,
  },
  "zoom in a browser": { app: CHROME, title: () => "Zoom Meeting", left: "Zoom", inCalendar: true },
  jitsi: { app: "com.apple.Safari", title: (n) => `Room ${n} | Jitsi Meet`, left: "Jitsi", inCalendar: true },
};
