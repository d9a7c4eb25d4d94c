import { CALLS } from "../calls/computer.ts";
import type { Chance } from "../chance.ts";
import { CHROME, SAFARI } from "./computer.ts";

type Service = {
  app: string;
  title(chance: Chance): string;
  /** A muted call doesn't hold the microphone. */
  freesWhenMuted?: boolean;
  /** People call each other: it rings first. */
  rings?: boolean;
  /** Many join muted, and stay so. */
  isForListeners?: boolean;
};
type Between = readonly [least: number, most: number];

/** So many calls a day, each of so many minutes; and how often something happens, in a hundred times. */
export type Habits = {
  services: Service[];
  calls: Between;
  length: Between;
  /** The next call follows within two minutes. */
  gapless: number;
  /** They don't want it recorded. */
  no: number;
  listens?: number;
  /** People in the room go on talking after a call. */
  talksAfter?: number;
  /** The family calls, also in the midst of a call. */
  family?: number;
  songs?: number;
  /** They press Record before they join. */
  byHand?: number;
  /** Before a call they record a talk in their room. */
  rooms?: number;
};

const TOPICS = ["Weekly sync", "Budget review", "Roadmap", "Omar Haddad", "Onboarding", "Client call"];

const zoom: Service = { app: CALLS.zoom.id, title: () => CALLS.zoom.call, isForListeners: true };
const teams: Service = {
  app: CALLS.teams.id,
  title: ({ oneOf }) => `${oneOf(TOPICS)} | Microsoft Teams`,
  freesWhenMuted: true,
  rings: true,
  isForListeners: true,
};
/** A meeting from the calendar shows its name, and any other one its code. */
function meetTitle({ between }: Chance): string {
  const number = between(1000, 9999);
  const code = String(number).replace(/\d/g, (digit) => "abcdefghij"[+digit]!);
  return `Meet - ${number % 2 === 0 ? TOPICS[number % TOPICS.length] : `abc-${code}-xyz`}`;
}
const meet: Service = { app: CHROME, title: meetTitle };
const safari: Service = { ...meet, app: SAFARI, freesWhenMuted: true };
const huddle: Service = {
  app: "com.tinyspeck.slackmacgap",
  title: ({ oneOf }) => `Huddle with ${oneOf(["Omar", "Lena", "design"])} - Acme - Slack`,
  rings: true,
};

/** Eight ordinary people. */
export const PEOPLE: Record<string, Habits> = {
  "in sales": { services: [zoom], calls: [5, 8], length: [15, 40], gapless: 55, no: 2 },
  "a student": { services: [teams], calls: [3, 4], length: [45, 90], gapless: 15, no: 0, listens: 100 },
  "a manager": {
    services: [meet, teams],
    calls: [5, 8],
    length: [15, 55],
    gapless: 45,
    no: 3,
    talksAfter: 15,
  },
  "a father": {
    services: [zoom, meet, teams],
    calls: [3, 4],
    length: [20, 50],
    gapless: 10,
    no: 3,
    family: 15,
  },
  "an interviewer": { services: [zoom, safari, meet], calls: [4, 6], length: [30, 50], gapless: 40, no: 0 },
  "a developer": {
    services: [huddle, zoom, meet],
    calls: [3, 5],
    length: [10, 45],
    gapless: 10,
    no: 4,
    songs: 70,
  },
  "often refuses": { services: [teams, zoom, meet], calls: [4, 7], length: [10, 45], gapless: 30, no: 50 },
  "a doctor": {
    services: [teams, zoom],
    calls: [3, 5],
    length: [10, 25],
    gapless: 10,
    no: 5,
    byHand: 50,
    rooms: 60,
    talksAfter: 25,
  },
};
