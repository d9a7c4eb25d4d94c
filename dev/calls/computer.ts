import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../../src/base/attempt.ts";
import type { CalendarEvent } from "../../src/record/index.ts";

/** An application that runs on the played computer. */
export type PlayedApp = {
  pid: number;
  /** As the call rules name it. */
  id: string;
  microphone: boolean;
  speaker: boolean;
  titles: string[];
};

/** What the call-detection companion could see of a computer. It lies in a file, so that it outlives a companion. */
export type PlayedComputer = {
  apps: PlayedApp[];
  events?: CalendarEvent[];
  /** How many companions are killed, one after the other. */
  dies?: number;
  /** The companion hangs: it says nothing any more. */
  silent?: boolean;
  /** The companion can't tell which application uses the microphone. */
  degraded?: boolean;
};

export function readComputer(file: string): PlayedComputer {
  return attempt(() => JSON.parse(readFileSync(file, "utf8")) as PlayedComputer) ?? { apps: [] };
}

/** Where the application that `npm start` opens has its played computer. */
export const computerIn = (dataFolder: string): string => join(dataFolder, "played-computer.json");

export const CALLS = {
  teams: {
    id: "com.microsoft.teams2",
    call: "Weekly sync | Microsoft Teams",
    home: "Calendar | Microsoft Teams",
  },
  zoom: { id: "us.zoom.xos", call: "Zoom Meeting", home: "Zoom Workplace" },
  meet: {
    id: "com.google.Chrome",
    call: "Meet - abc-defg-hij - Google Chrome",
    home: "New tab - Google Chrome",
  },
  facetime: { id: "com.apple.FaceTime", call: "FaceTime", home: "FaceTime" },
};
export type CallName = keyof typeof CALLS;

export function changeComputer(file: string, edit: (computer: PlayedComputer) => void): void {
  const computer = readComputer(file);
  edit(computer);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(computer));
  renameSync(`${file}.new`, file);
}

/** What people do with their call applications. */
export function playCalls(file: string) {
  const change = (edit: (computer: PlayedComputer) => void) => changeComputer(file, edit);
  const set = (name: CallName, now: Partial<PlayedApp>) =>
    change(({ apps }) => {
      const { id, home } = CALLS[name];
      let app = apps.find((each) => each.id === id);
      if (!app) {
        app = {
          pid: 100 + Object.keys(CALLS).indexOf(name),
          id,
          microphone: false,
          speaker: false,
          titles: [home],
        };
        apps.push(app);
      }
      Object.assign(app, now);
    });

  return {
    change,
    set,
    open: (name: CallName) => set(name, {}),
    join: (name: CallName, title: string = CALLS[name].call) =>
      set(name, { microphone: true, speaker: true, titles: [title, CALLS[name].home] }),
    mute: (name: CallName, muted = true) => set(name, { microphone: !muted }),
    /** A shared screen gives the call's window another title. */
    share: (name: CallName) => set(name, { titles: ["Sharing control bar"] }),
    leave: (name: CallName) => set(name, { microphone: false, speaker: false, titles: [CALLS[name].home] }),
    quit: (name: CallName) =>
      change((computer) => {
        computer.apps = computer.apps.filter(({ id }) => id !== CALLS[name].id);
      }),
  };
}
