import { join } from "node:path";
import { movedClock, settle } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { commitmentIn, commitmentListIn } from "../../client/answers/commitment.ts";
import { remindersIn, settingsIn } from "../../client/answers/reminders.ts";
import { ApiError, type Commitment, createOnTime } from "../../client/index.ts";
import { createReminders, type ReminderNote } from "../index.ts";

type Given = {
  tasks?: object[];
  /** The account's rules; without any, no morning summary. */
  rules?: object;
  lang?: "en" | "ar";
  platformId?: string;
  /** Absent: the server can't be asked. */
  devices?: (string | { platform: string; lastSeenAt?: string })[];
  /** Where a run before this one left its files. */
  folder?: string;
  isAway?: boolean;
};

/** A Tuesday, in the time of this computer. */
export const at = (time: string, day = 3) => new Date(`2026-11-0${day}T${time}:00`);
/** A task that reminds at a time of that Tuesday, or of another day. */
export const task = (
  id: string,
  time: string,
  { day, ...more }: { day?: number; [field: string]: unknown } = {},
) => ({
  ...{ id, text: id, status: "scheduled", remindAt: at(time, day).toISOString(), rev: 1 },
  ...more,
});

/**
 * A computer at half past seven, with the account's tasks on it and a server that can be away. `told` lists its
 * notifications, each after its time.
 */
export async function aComputer(t: { after(run: () => unknown): void }, given: Given = {}) {
  const { tasks = [], rules, lang = "en", platformId = "linux", devices, isAway = false } = given;
  const { folder = tempFolder(t) } = given;
  const clock = movedClock(at("07:30").getTime());
  let sleptMs = 0;
  const wall = { ...clock, now: () => clock.now() + sleptMs };
  const told: string[] = [];
  const notes: ReminderNote[] = [];
  const events: string[] = [];
  const server = { isAway, tasks, sent: [] as string[], isRecording: false, settings: {} };
  const answer = async <Answer>(value: Answer) => {
    if (server.isAway) throw new ApiError("network");
    return value;
  };
  const write = async (what: string, item: object) => {
    await answer(undefined);
    server.sent.push(what);
    return item;
  };
  const known = (id: string) => server.tasks.find((item) => (item as Commitment).id === id)!;
  const api = {
    ...{ generation: 1, signedIn: true },
    getConfig: () => answer({ reminders: remindersIn({ digest: false, ...rules }) }),
    listCommitments: () => answer(commitmentListIn({ items: server.tasks, settings: server.settings })),
    patchSettings: (reminders: object) => answer(settingsIn({ reminders })),
    createCommitment: async ({ text, remindAt }: Partial<Commitment>) => {
      const item = { text, remindAt, status: "scheduled", rev: 1 };
      await write(`add ${text}`, item);
      const added = { id: `added-${server.tasks.length + 1}`, ...item };
      server.tasks = [...server.tasks, added];
      return commitmentIn(added);
    },
    patchCommitment: (id: string, { op }: { op: string }) =>
      write(`${op} ${id}`, { ...known(id), status: op === "done" ? "done" : "scheduled" }).then(commitmentIn),
    commitmentFired: (id: string, { sounding }: { sounding: boolean }) =>
      write(`fired ${id} ${sounding ? "aloud" : "silently"}`, {}),
  };
  const store = createOnTime({
    api: api as unknown as Parameters<typeof createOnTime>[0]["api"],
    file: join(folder, "server-ontime.json"),
    clock: wall,
    log() {},
    diag() {},
  });
  const file = join(folder, "reminders.json");
  const reminders = createReminders({
    file,
    clock: wall,
    notify(note) {
      const hour = new Date(wall.now()).toTimeString().slice(0, 5);
      told.push(`${hour} ${note.title}${note.silent ? " (silent)" : ""}`);
      notes.push(note);
      return { close: () => void told.push(`closed ${note.title}`) };
    },
    open: (id, what) => void told.push(`open ${id} ${what}`),
    isRecording: () => server.isRecording,
    async devices() {
      if (!devices) throw new ApiError("network");
      return devices.map((device) => (typeof device === "string" ? { platform: device } : device));
    },
    deviceId: () => "this-computer",
    platformId,
    lang: () => lang,
    log: (event) => void events.push(event),
    report: (event) => void events.push(event),
  });
  t.after(reminders.stop);
  reminders.start();
  reminders.attach(store);
  if (!isAway) await store.refresh();
  await settle();

  return {
    ...{ clock, told, notes, events, server, store, reminders, folder, file },
    /** Lets the time pass until then. */
    until: (time: string, day?: number) => clock.advance(at(time, day).getTime() - wall.now()),
    /** Timers stand still in a sleeping computer. */
    async sleepUntil(time: string, day?: number) {
      sleptMs += at(time, day).getTime() - wall.now();
      reminders.wake();
      await settle();
    },
    async record(isOn: boolean) {
      server.isRecording = isOn;
      reminders.recordingChanged();
      await settle();
    },
  };
}
