import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import type { Timer } from "../base/clock.ts";
import { coalesced } from "../base/coalesced.ts";
import { faultOf } from "../base/error-message.ts";
import { localDay } from "../base/local-time.ts";
import { within } from "../base/within.ts";
import { type Device, type OnTime, shortCode } from "../client/index.ts";
import { digestCount, dueItems, isHandled, turnOf, verdictOn } from "./due.ts";
import { createNotes, type NotesDeps } from "./notes.ts";
import { createPhoneCheck } from "./phones.ts";
import { markHandled, planTable } from "./plan.ts";
import { inQuiet, quietEndAfter } from "./quiet-hours.ts";
import { contentOf, emptyTable, type ReminderItem, readTable } from "./table.ts";

type RemindersDeps = NotesDeps & {
  /** Keeps the plan for the next run; absent where the computer has no folder for it. */
  file?: string | undefined;
  isRecording(): boolean;
  /** The account's devices. */
  devices(): Promise<Pick<Device, "platform" | "lastSeenAt">[]>;
};

type Tasks = Pick<
  OnTime,
  "list" | "effective" | "hasSettings" | "refresh" | "onChange" | "idMoves" | "act" | "fired"
>;

/** A change of the clock or of the time zone is noticed within this time. */
const MAX_SLEEP_MS = 60_000;
const MIN_SLEEP_MS = 250;
/** While a recording runs, what it holds back is looked at again so often. */
const HOLD_MS = 5 * 60_000;
/** After the computer has slept, the connection needs some seconds to come back. */
const NEWS_MS = 20_000;
/** A task that was added on this computer for so soon reminds aloud here, also when the account has a phone. */
const NEAR_MS = 60 * 60_000;

/**
 * Reminds the person of the account's tasks at their times, by notifications of the system. The plan lies on this computer:
 * reminders come without a connection, without a window, and before anybody knows who is signed in.
 */
export function createReminders(deps: RemindersDeps) {
  const { file, clock, isRecording, log, report } = deps;
  let table = emptyTable();
  let written = "";
  let store: Tasks | undefined;
  let stopListening = () => {};
  let timer: Timer | undefined;
  let isStarted = false;
  let isStopped = false;
  /** The plan was lost, and has not been made anew from the tasks yet. */
  let isLost = false;
  let wasRecording = false;
  /** The account's list, read after the computer has slept: it tells what was done on another device meanwhile. */
  let news: Promise<unknown> | undefined;

  const notes = createNotes(deps, () => store);
  const hasPhone = createPhoneCheck({
    clock,
    devices: deps.devices,
    last: () => table.hasPhone,
    learned(has) {
      table.hasPhone = has;
    },
  });

  function save(): void {
    const content = contentOf(table);
    if (!file || content === written) return;
    try {
      atomicWrite(file, content, { mode: 0o600 });
      written = content;
    } catch (error) {
      log("reminders-save-failed", { code: shortCode(error) });
    }
  }

  function arm(): void {
    clock.clearTimeout(timer);
    if (isStopped || !isStarted) return;
    const now = clock.now();
    const turns = [...table.items.values()]
      .filter((item) => !isHandled(table, item))
      .map((item) => turnOf(table, item));
    const next = turns.reduce((first, turn) => Math.min(first, turn), now + MAX_SLEEP_MS);
    timer = clock.setTimeout(() => void check(), Math.max(MIN_SLEEP_MS, next - now));
  }

  function plan(reason: "sync" | "rebuild"): void {
    if (!store) return;
    const now = clock.now();
    const { cfg: before, singlesOn: wasOn, items } = table;
    const hadItems = items.size > 0;
    const cfg = store.effective();
    const { passedOver, cancelled } = planTable(table, {
      list: store.list(),
      cfg,
      idMoves: store.idMoves,
      now,
    });
    save();
    arm();
    const coming = [...table.items.values()].filter((item) => !isHandled(table, item));
    const planned = { platform: deps.platformId, pending: coming.length };
    if (!cfg.enabled) {
      if (hadItems) report("reminder.planned", { ...planned, capped: false, reason: "disabled" });
      return;
    }
    const { singles, digest } = cfg;
    const settings = ["singles", "digest", "quietStart", "quietEnd"] as const;
    if (settings.some((name) => cfg[name] !== before[name]))
      report("reminder.settings_applied", { enabled: singles, digest, cancelled, planned: coming.length });
    if (passedOver > 0)
      log("reminders-past-skipped", { count: passedOver, why: wasOn ? "unmuted" : "switched_on" });
    const next = Math.min(...coming.map(({ at }) => at));
    report("reminder.planned", {
      ...planned,
      capped: table.count >= cfg.maxPerDay,
      nextInS: coming.length > 0 ? Math.max(0, Math.round((next - now) / 1000)) : -1,
      reason,
    });
  }

  function storeChanged(): void {
    // Before the start has read the last run's plan, a new one would be written over it.
    if (!isStarted || !store) return;
    // After a sign-in it isn't known yet whether the account has reminders switched on, and when its quiet hours are.
    if (store.list().length > 0 && !store.hasSettings()) return;
    try {
      plan("sync");
    } catch (error) {
      log("reminders-plan-failed", { code: shortCode(error) });
    }
    void check();
  }

  /** Makes a lost plan anew from the tasks that this computer holds. The server's list follows as a change. */
  function rebuild(): void {
    if (!store || !isLost) return;
    isLost = false;
    attempt(() => plan("rebuild"));
    store.refresh().catch((error: unknown) => {
      isLost = true;
      log("reminders-rebuild-failed", { code: shortCode(error) });
    });
  }

  const check = coalesced(clock, 0, async () => {
    if (!isStarted) return;
    try {
      await remind();
    } catch (error) {
      log("reminders-check-failed", { code: shortCode(error), msg: faultOf(error, 80) });
    }
    arm();
  });

  async function remind(): Promise<void> {
    await news;
    const [soon, today] = [clock.now(), localDay(clock.now())];
    const willTell = dueItems(table, soon).length > 0 || (digestCount(table, soon, today) ?? 0) > 0;
    // The server may take its time. What the person does meanwhile counts, so the due ones are looked up afterwards.
    if (willTell) await hasPhone();
    if (!isStopped && table.cfg.enabled) tellDue();
  }

  function tellDue(): void {
    const now = clock.now();
    const today = localDay(now);
    if (table.day !== today)
      Object.assign(table, { day: today, count: 0, overflow: new Set(), overflowTold: 0 });
    const missed = dueItems(table, now).filter((item) => deal(item, now) === "missed");
    if (!isRecording()) {
      const isSounding = table.hasPhone !== true;
      if (missed.length > 0 && table.missedShown !== today) {
        table.missedShown = today;
        notes.summary("missed", missed.length, isSounding);
      }
      // Each of these notes takes the place of the one before, with a higher number.
      if (table.overflow.size > table.overflowTold && !inQuiet(now, table.cfg)) {
        table.overflowTold = table.overflow.size;
        notes.summary("overflow", table.overflow.size, isSounding);
      }
      const count = digestCount(table, now, today);
      if (count !== undefined) table.digestDay = today;
      if (count) notes.summary("digest", count, isSounding);
    }
    save();
  }

  /** Deals with one reminder whose turn has come, and answers what became of it. */
  function deal(item: ReminderItem, now: number) {
    const { id, at, windowType } = item;
    const tell = (event: string, fields: object, level?: "warn") =>
      report(event, { commitmentId: id, ...fields }, level);
    const verdict = verdictOn(table, item, { now, isRecording: isRecording() });
    switch (verdict) {
      case "missed":
        markHandled(table, item);
        tell(
          "reminder.missed",
          { reason: "device_off", lateS: Math.round((now - at) / 1000), windowType },
          "warn",
        );
        break;
      case "held":
        if (!table.held.has(id)) tell("reminder.deferred", { reason: "in_meeting" });
        table.held.add(id);
        table.deferred.set(id, now + HOLD_MS);
        break;
      case "quiet": {
        const until = quietEndAfter(now, table.cfg);
        table.deferred.set(id, until);
        tell("reminder.deferred", { reason: "quiet_hours", afterS: Math.round((until - now) / 1000) });
        break;
      }
      case "capped":
        markHandled(table, item);
        table.overflow.add(id);
        tell("reminder.missed", { reason: "cap" });
        break;
      case "shown": {
        markHandled(table, item);
        table.count++;
        const isNear = at - (table.created.get(id) ?? Number.NEGATIVE_INFINITY) <= NEAR_MS;
        notes.show(item, { isSounding: table.hasPhone !== true || isNear });
      }
    }
    return verdict;
  }

  return {
    /** Once, when notifications can be shown. */
    start(): void {
      if (isStarted || isStopped) return;
      isStarted = true;
      const left = file ? readTable(file, clock.now()) : undefined;
      if (left) table = left.table;
      if (left?.isBroken) {
        isLost = true;
        report("reminder.table_rebuilt", { reason: "unreadable" }, "warn");
        rebuild();
      }
      arm();
      void check();
    },
    stop(): void {
      isStopped = true;
      clock.clearTimeout(timer);
      stopListening();
    },
    /** Takes the account's tasks. What is planned stays until they change. */
    attach(tasks: Tasks): void {
      stopListening();
      store = tasks;
      stopListening = tasks.onChange(storeChanged);
      rebuild();
    },
    /** The computer may have slept through a reminder. */
    wake(): void {
      // A failure says only that there is no connection yet. The event stream has the tasks read anew once there is one.
      const read = store?.refresh().catch(() => new Promise(() => {}));
      news = read && within(clock, read, NEWS_MS, "the tasks").catch(() => {});
      void check();
    },
    /** Called after any change of a meeting: reminders that a recording held back come at its end. */
    recordingChanged(): void {
      const isOn = isRecording();
      if (!isOn && isStarted && (wasRecording || table.held.size > 0)) {
        // They fall due now. By their own times a long recording would have them missed.
        for (const id of table.held) table.deferred.set(id, clock.now());
        table.held.clear();
        void check();
      }
      wasRecording = isOn;
    },
    /** The person added a task with a time on this computer. */
    createdHere(id: string): void {
      table.created.set(id, clock.now());
      save();
    },
  };
}
