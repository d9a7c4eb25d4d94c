import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../../base/attempt.ts";
import { ended } from "../../meetings/testing/ended.ts";
import { pipeline, sound, testStore } from "../../meetings/testing/test-store.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { noteNames } from "../note-names.ts";
import { createVaults } from "../vault-sync.ts";

const SAYING = "We launch in March and Sara writes the whole plan until Monday, said Omar today";
const MINUTES = {
  title: "Launch",
  summary: "It launches.",
  tags: ["kite"],
  attendees: ["Sara"],
  actionItems: [{ task: "Write the plan" }],
};

/** A store whose meetings go into vaults below its home; a home that is given is that of an earlier run. */
export function owner(t: { after(run: () => void): void }, given: { home?: string } = {}) {
  const made = testStore(t, {
    ...given,
    createLive: () => pipeline(() => SAYING),
    summarizer: async () => JSON.stringify(MINUTES),
  });
  const { store, home, logged } = made;
  const root = join(home, "vaults");
  const trashed: string[] = [];
  const vaults = createVaults({
    root,
    home,
    noteOf: noteNames(store),
    async trash(file) {
      trashed.push(readFileSync(file, "utf8"));
      rmSync(file);
    },
    log: (record) => logged.push(record),
  });
  store.vault = vaults.hooks;
  store.exportRoot = () => join(home, "Meetings");
  store.isFlat = () => true;
  const filesIn = (...path: string[]) => attempt(() => readdirSync(join(root, ...path))) ?? [];
  return {
    ...made,
    ...vaults,
    root,
    trashed,
    filesIn,
    read: (...path: string[]) => readFileSync(join(root, ...path), "utf8"),
    notes: () => filesIn().flatMap((vault) => filesIn(vault, "Meetings").map((name) => `${vault}: ${name}`)),
    async record(during = (_: MeetingRecord) => {}) {
      const meeting = store.start();
      during(meeting);
      store.segment(0, sound(3), 0, false, 3);
      store.segment(1, sound(3), 3, true, 6);
      store.stopping();
      await Promise.all([...store.jobs.values()].flatMap((jobs) => [...jobs]));
      await ended(store);
      return meeting;
    },
  };
}
