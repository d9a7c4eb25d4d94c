import { type AsideName, BROWSERS, type Service, TEAMS } from "./services.ts";

/** What can be different for a while in a call. */
export type State =
  | "muted"
  | "elsewhere"
  | "at the next call's page"
  | "renamed"
  | "without a headset"
  | "offline"
  | "silent"
  | "away from the desk";

/** Its states come one after the other, last so many seconds, and go in the reverse order. */
export type Habit = {
  is: State[];
  lasts: [least: number, most: number];
  where?(service: Service): boolean;
  /** What the person does meanwhile, for as long as that lasts. */
  beside?: AsideName;
  isRare?: true;
};

const inBrowser = ({ app }: Service) => BROWSERS.includes(app);
const inTeams = ({ app }: Service) => app === TEAMS;
const notInTeams = (service: Service) => !inTeams(service);

/** All that happens to people in calls, at any moment and also at once. */
export const HABITS: Record<string, Habit> = {
  mutes: { is: ["muted"], lasts: [5, 900] },
  "looks at another tab": { is: ["elsewhere"], lasts: [5, 900], where: inBrowser },
  "reads another tab, muted": { is: ["muted", "elsewhere"], lasts: [20, 900], where: inBrowser },
  "looks whether the next ones are there": {
    is: ["elsewhere", "at the next call's page"],
    lasts: [5, 36],
    where: inBrowser,
  },
  "shares the screen, muted": { is: ["muted", "renamed"], lasts: [30, 900], where: inTeams },
  "shares the screen": { is: ["renamed"], lasts: [30, 900], where: inTeams },
  "takes another headset": { is: ["without a headset"], lasts: [0.5, 1.9] },
  "loses the connection": { is: ["offline"], lasts: [4, 25] },
  "reads with the others": { is: ["silent"], lasts: [20, 280] },
  "has a coffee break": { is: ["muted", "silent", "away from the desk"], lasts: [600, 1500], isRare: true },
  "doesn't answer Teams": { is: [], lasts: [0, 0], where: notInTeams, beside: "ring" },
  "records a voice note": { is: ["muted"], lasts: [0, 0], beside: "voice-note" },
  "is called by the family": { is: ["muted"], lasts: [0, 0], beside: "family" },
  "is called by the family for long": { is: ["muted"], lasts: [0, 0], beside: "long-family", isRare: true },
};

/** Whoever comes early is alone for a while. */
export const WAITS: Habit = { is: ["silent"], lasts: [60, 1500] };

/** Whoever was quick to join may be as quick to turn to something else. */
export const TURNS_AWAY: Habit = { is: ["elsewhere"], lasts: [60, 900] };
export const MUTES_AND_TURNS_AWAY: Habit = { is: ["muted", "elsewhere"], lasts: [60, 900] };
