import { type MakersServer, startServer } from "../../../dev/server/start-server.ts";
import { aRun } from "../../account/testing/a-run.ts";
import { type Clock, systemClock, type Timer } from "../../base/clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import type { ActionName, Actions, UiState } from "../../ui/index.ts";
import type { Language } from "../../words/language.ts";
import { type Controller, createController } from "../controller.ts";
import type { WindowDeps } from "../deps.ts";

type Test = { after(run: () => void): void };
type Given = {
  /** Another run over the same files. */
  home?: string;
  /** Another computer's server. */
  server?: MakersServer;
  lang?: Language;
  /** The first state comes without anybody. */
  offline?: boolean;
  /** No recording can be stopped. */
  isStuck?: boolean;
  /** What is said in each piece, counted from 1. */
  hear?(piece: number): string;
} & Partial<Omit<WindowDeps, "lang">>;

/**
 * The window without a page, over the real client, the real store and the stand-in of the maker's server. It starts
 * with a guest, as a new computer does. What it asks of the rest of the computer is written down in `told`.
 */
export async function aWindow(t: Test, given: Given = {}) {
  const {
    home = tempFolder(t),
    lang = "en",
    offline = false,
    isStuck = false,
    server: theirs,
    hear,
    ...others
  } = given;
  const server = theirs ?? (await startServer({ folder: tempFolder(t) }));
  if (!theirs) t.after(() => void server.stop());
  const told: string[] = [];
  const tell = (event: string) => void told.push(event);
  const states: UiState[] = [];
  const read = new Set<string>();
  const clock = endingClock();
  let language = lang;
  let controller: Controller | undefined;
  let deps: WindowDeps | undefined;

  const run = aRun(t, server, {
    home,
    ...(hear && { hear }),
    makeWindow(client, { account, store, recovery }) {
      deps = {
        client,
        store,
        clock,
        log: tell,
        report: tell,
        lang: () => language,
        platformId: "linux",
        folder: home,
        // What reaches a page is a copy.
        send: (state) => void states.push(structuredClone(state)),
        isShown: () => true,
        isTyping: () => false,
        account,
        recording: noRecorder(store, tell, isStuck),
        recovery,
        permissions: noPermissions,
        restart: () => "not-needed",
        engine: {
          status: () => ({ state: "ready", pct: 100, bytes: 0, total: 0, text: "" }),
          start: () => tell("start engine"),
        },
        language: {
          view: () => ({ choice: language, device: "en", ui: language }),
          set(choice) {
            const before = language;
            language = choice === "device" ? "en" : choice;
            return language !== before;
          },
        },
        recordingNotice: { wasRead: (id) => read.has(id), read: (id) => void read.add(id) },
        firstRun: {
          homeShown({ meetings }) {
            tell(`home with ${meetings}`);
            return null;
          },
        },
        copyText: async (text) => tell(`copy ${text}`),
        openAddress: async (address) => tell(`open ${address}`),
        openTranscript: async (id) => tell(`transcript ${id}`),
        trash: async () => {},
        sharedNote: ({ name }) => tell(`shared by ${name}`),
        onAccountChange() {},
        ...others,
      };
      const made = createController(deps);
      controller = made;
      return {
        ...made,
        current: () => null,
        isSeen: (id) => !id || made.shownMeeting() === id,
        open(view, id) {
          void made.handle("nav", { view, id });
          return true;
        },
        act: async (name, payload) => {
          const answer = await made.handle(name, payload);
          return answer.ok ? answer.result : undefined;
        },
        // The last thing that a run does: its process, and every timer in it, is gone then.
        flushCards() {
          made.flushCards();
          clock.end();
        },
      };
    },
  });
  run.start();
  const state = () => states.at(-1)!;
  await until(() => states.length > 0 && (offline || state().signedIn), "the first state");

  return {
    ...run,
    home,
    server,
    told,
    states,
    client: deps!.client,
    controller: controller!,
    /** What the page shows now. */
    state,
    /** What the person does, and what became of it. */
    act<Name extends ActionName>(
      name: Name,
      ...payload: undefined extends Actions[Name] ? [Actions[Name]?] : [Actions[Name]]
    ) {
      return controller!.handle(name, payload[0]);
    },
    /** Waits until the page shows something. */
    shows: (what: string, holds: (state: UiState) => boolean) => until(() => holds(state()), what),
    async signIn(email = "sarah@quorvane.example", name = "Sarah Haddad") {
      server.control.signInAs({ email, name });
      return controller!.handle("signin", { provider: "apple" });
    },
  };
}

function endingClock(): Clock & { end(): void } {
  const timers = new Set<Timer>();
  return {
    ...systemClock,
    setTimeout(run, ms) {
      const timer = systemClock.setTimeout(run, ms);
      timers.add(timer);
      return timer;
    },
    end() {
      for (const timer of timers) systemClock.clearTimeout(timer);
    },
  };
}

/** The store's side of a recording; no sound is heard. */
function noRecorder(
  store: WindowDeps["store"],
  tell: (event: string) => void,
  isStuck: boolean,
): WindowDeps["recording"] {
  return {
    start: async () => store.start({ lang: "en" }),
    stop(press) {
      if (isStuck) throw new Error("The recorder is stuck.");
      tell(press?.tooShort ? "stop a slip" : "stop");
      if (!store.active()) return false;
      if (press?.tooShort) store.discard(true);
      else store.stopping();
      return press?.tooShort ? "too_short" : true;
    },
    hold: async () => tell("hold"),
    release: async () => tell("release"),
    discard() {
      tell("discard");
      store.discard(true);
      return true;
    },
    undoMs: 300,
    pauser: { pause: async () => true, resume: async () => true, keepPaused: () => true },
    silence: { view: () => undefined, keep: () => false, end: () => false },
    microphone: { view: () => undefined, retryNow: async () => false },
  };
}

const noPermissions: WindowDeps["permissions"] = {
  snapshot: () => ({
    os: "other",
    microphone: "granted",
    screen: "unknown",
    screenRestart: false,
    busy: { microphone: false, screen: false },
  }),
  status: () => "granted",
  request: async () => ({ microphone: "granted", explained: false }),
  requestKind: async () => ({ status: "granted", prompted: false, opened: false }),
};
