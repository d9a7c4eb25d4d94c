import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import { isRecord } from "../../base/is-record.ts";
import type { Language } from "../../words/language.ts";
import { ROOT } from "../names.ts";
import type { UiState } from "../state/ui-state.ts";
import { glyph } from "../views/card-glyph.ts";
import { doneText, NOT_SAVED } from "../views/cards.ts";
import { OB_ORDER } from "../views/onboarding-draft.ts";
import { createPermPoller, permPollWanted } from "../views/permission-poll.ts";
import { createActions } from "./actions.ts";
import { createArrivals } from "./arrivals.ts";
import { createCardMotion } from "./card-motion.ts";
import { createDialogs } from "./dialogs.ts";
import { createDrawing } from "./drawing.ts";
import { createEffects } from "./effects.ts";
import { createFields } from "./fields.ts";
import { firstUi, indexRowsIn } from "./first-ui.ts";
import { createHomeSearch } from "./home-search.ts";
import { createKeys } from "./keys.ts";
import { createMeetingsList } from "./meetings-list.ts";
import { createOnboardingCopy } from "./onboarding-copy.ts";
import { createOrganisationChoice } from "./organisation.ts";
import { createMemory, createTimers, fieldOf, focusOn, type Page, type Send } from "./page.ts";
import { cardPresses } from "./presses/cards.ts";
import { homePresses } from "./presses/home.ts";
import { livePresses } from "./presses/live.ts";
import { closeSpeaker, meetingsPresses } from "./presses/meetings.ts";
import { settingsPresses } from "./presses/settings.ts";
import { createShareSheet } from "./presses/sharing.ts";
import { createRecordArc } from "./record-arc.ts";
import { createRender } from "./render.ts";
import { startRunningClocks } from "./running-clocks.ts";
import { createSettingsGroups } from "./settings-groups.ts";
import { createShareDrag } from "./share-drag.ts";
import { createSidebar } from "./sidebar.ts";
import { createAnnouncer, createSilenceCard } from "./silence-card.ts";
import { createSmallMenus } from "./small-menus.ts";
import { startOnce } from "./start-once.ts";
import type { WindowBridge } from "./window-channels.ts";

type WindowNeeds = {
  root: HTMLElement;
  clock: Clock;
  /** Absent where the page stands alone: nothing comes then, and nothing is sent. */
  bridge: WindowBridge | undefined;
  /** The system's wish for reduced motion. */
  motion: MediaQueryList | undefined;
};

/** Brings the app window's page to life. */
export function startWindow({ root, clock, bridge, motion }: WindowNeeds): void {
  const local = createMemory("local");
  const ui = firstUi(bridge?.lang, local);
  const timers = createTimers(clock);
  const drawing = createDrawing(root);
  let state: UiState | null = null;
  let stateAt = 0;
  let openedMeeting: string | null = null;

  const sendAny = (name: string, payload?: unknown): void => {
    try {
      bridge?.send(name, payload);
    } catch {
      // The application shows by its next state whether it has heard.
    }
  };
  const page: Page = {
    root,
    ui,
    clock,
    timers,
    state: () => state,
    send: sendAny as Send,
    render: () => renderer.render(),
    isDrawing: () => renderer.isDrawing(),
    changed: drawing.changed,
  };
  const { send, render } = page;

  const cards = createCardMotion({
    ...page,
    os: ui.os,
    lang: () => ui.lang,
    reduce: () => ui.reduce,
    doneText,
    notSaved: (lang) => NOT_SAVED[lang],
    glyph: (name) => glyph(name, "", 14),
  });
  const renderer = createRender({
    page,
    drawing,
    busy: cards.busy,
    filterState: cards.filterState,
    afterDrawing,
  });

  const sidebar = createSidebar(page, local);
  const organisation = createOrganisationChoice(page, local);
  const groups = createSettingsGroups(page, createMemory("session"));
  const search = createHomeSearch(page);
  const fields = createFields(page, search);
  const menus = createSmallMenus(page);
  const meetings = createMeetingsList(page);
  const share = createShareSheet({ page, fields });
  const drag = createShareDrag({ ...page, reduced: () => ui.reduce });

  const closeMenus = () => {
    for (const menu of root.querySelectorAll<HTMLDetailsElement>("details.xmenu[open]")) menu.open = false;
  };
  const press = createActions({
    presses: [
      homePresses({ page, search, organisation, sidebar, groups, closeMenus }),
      livePresses({ page, own: renderer.own }),
      cardPresses({ page, motion: cards }),
      meetingsPresses({ page, menus, organisation, closeMenus }),
      settingsPresses({ page, groups }),
      share.presses,
    ],
    allows: share.allows,
    leavePopup: search.leave,
    send: sendAny,
  });
  const keys = createKeys({
    page,
    search,
    menus,
    fields,
    sidebar,
    closeSpeaker: () => closeSpeaker(page),
    press,
  });

  const arrivals = createArrivals(page);
  const arc = createRecordArc(root, () => performance.now());
  const dialogs = createDialogs(page);
  const effects = createEffects({ root, reduce: () => ui.reduce });
  const say = createAnnouncer(page);
  const silence = createSilenceCard({ ...page, say, sinceState: () => performance.now() - stateAt });
  const copy = createOnboardingCopy({ ...page, steps: OB_ORDER });
  const permissions = createPermPoller({
    every: (run, ms) => clock.setInterval(run, ms),
    cancel: clock.clearInterval,
    send: () => send("perm:poll"),
  });

  let capsule = "";
  let hadOnboarding = false;

  /** Everything that markup alone can't do, in this order: what moves the keyboard comes after what it stands in. */
  function afterDrawing({ created, before }: { created: Element[]; before: HTMLElement | null }): void {
    effects.afterDrawing(created);
    arc.afterDrawing();
    arrivals.afterDrawing();
    cards.afterRender();
    meetings.afterDrawing();
    enterOnce();
    copy.afterDrawing();
    if (ui.ob?.moved && !root.querySelector(".obveil :focus")) focusOn(root.querySelector(".obnext"));
    askForLimitWords();
    dialogs.afterDrawing(before);
    menus.afterDrawing();
    if (ui.dragHelp && root.querySelector(".draghint")) local.write("dragHelp", "1");
    share.afterDrawing();
    silence.afterDrawing();
    const stage = root.querySelector<HTMLElement>(".istage[data-intro]");
    timeStage(stage);
    pollPermissions();
  }

  /** The onboarding's card and the capsule rise when they come, not when their words change. */
  function enterOnce(): void {
    const card = root.querySelector(".obcard");
    if (hadOnboarding) card?.classList.add("seen");
    hadOnboarding = card !== null;
    const live = root.querySelector(".amcap");
    const look = live?.className.replace(/ seen\b/, "") ?? "";
    if (look && look === capsule) live?.classList.add("seen");
    else live?.classList.remove("seen");
    capsule = look;
    startOnce(root.querySelector(".amdot.pulse"), {
      "--am-phase": `${-Math.round(performance.now() % 1600)}ms`,
    });
  }

  let stageShown = { id: "", at: 0 };
  function timeStage(stage: HTMLElement | null): void {
    const id = stage?.dataset.intro ?? "";
    if (id !== stageShown.id) stageShown = { id, at: clock.now() };
    startOnce(stage, { "--it": `${(-(clock.now() - stageShown.at) / 1000).toFixed(3)}s` });
  }

  function askForLimitWords(): void {
    const lang = root.querySelector<HTMLElement>("[data-limit-lang]")?.dataset.limitLang;
    if (!lang || ui.limitAsked) return;
    ui.limitAsked = true;
    send("onboarding:copy", { step: "guestLimit", lang: lang as Language });
  }

  const wantsPermissions = () => Boolean(state && !document.hidden && permPollWanted(state, ui));
  const pollPermissions = () => permissions.update(wantsPermissions());

  function speak(lang: Language): void {
    ui.lang = lang;
    root.lang = lang;
    root.dir = lang === "ar" ? "rtl" : "ltr";
  }

  function receive(next: unknown): void {
    if (!isRecord(next)) return;
    const now = next as UiState;
    const before = state;
    arrivals.note(before, now);
    settleFolds(now);
    state = now;
    organisation.follow(now);
    fields.shareSettled(now);
    cards.fromState(now);
    stateAt = performance.now();

    const lang = now.lang?.ui;
    if ((lang === "ar" || lang === "en") && lang !== ui.lang) {
      speak(lang);
      ui.limitAsked = false;
      turnPage();
    } else render();

    if (ui.tab === "meetings" && before?.view !== "home" && now.view === "home")
      focusOn(fieldOf(root, "search", "query"), true);
    const meeting = now.view === "meeting" ? (now.meeting?.id ?? null) : null;
    if (meeting && meeting !== openedMeeting && !root.contains(focused()))
      focusOn(root.querySelector("#mtitle"));
    openedMeeting = meeting;
    scrollToWanted(now);
  }

  /** Words and direction cross-fade together. */
  function turnPage(): void {
    // A transition that is cut short has still drawn the page.
    const turn = ui.reduce ? undefined : attempt(() => document.startViewTransition?.(render));
    if (turn) turn.ready.catch(() => {});
    else render();
  }

  /** What the server confirms needs no memory here any more. */
  function settleFolds({ live }: UiState): void {
    const items = new Map((Array.isArray(live?.stream) ? live.stream : []).map((item) => [item?.id, item]));
    for (const [id, folded] of Object.entries(ui.fold)) {
      const item = items.get(id);
      if (item?.collapsed !== folded) continue;
      delete ui.fold[id];
      if (!item.collapsed || item.feedback?.verdict === "down") delete ui.flagged[id];
    }
  }

  function scrollToWanted({ view }: UiState): void {
    const target = view === "settings" && ui.scrollTo ? document.getElementById(ui.scrollTo) : null;
    if (!target) return;
    ui.scrollTo = null;
    target.scrollIntoView({ block: "start", behavior: ui.reduce ? "auto" : "smooth" });
    focusOn(target.closest("section, .scard")?.querySelector('[data-f="tone"]'));
  }

  // The order of installing is the order of hearing: a drag takes its clicks before anything is pressed.
  renderer.install();
  cards.install();
  menus.install();
  search.install();
  meetings.install();
  fields.install();
  keys.install();
  document.addEventListener("click", (event) => {
    const target = event.target as Element;
    const control = target.closest<HTMLElement>("[data-a]");
    if (control && root.contains(control) && !control.matches(":disabled") && !control.closest("[inert]"))
      press(control, event);
    else if (ui.ob && target.closest(".obbody .sx")) {
      ui.ob.skip = { ...ui.ob.skip, [OB_ORDER[ui.ob.step] ?? ""]: true };
      render();
    }
  });
  document.addEventListener("dragstart", drag.start);
  document.addEventListener("dragover", drag.dragover);
  document.addEventListener("dragleave", drag.leave);
  document.addEventListener("drop", drag.drop);
  document.addEventListener("dragend", drag.end);
  document.addEventListener("visibilitychange", pollPermissions);
  addEventListener("focus", () => {
    pollPermissions();
    // Somebody may come back from the system's settings.
    if (wantsPermissions()) send("perm:poll");
  });
  addEventListener("online", () => send("net:online"));
  addEventListener("resize", () => {
    const rows = indexRowsIn(innerHeight);
    if (rows === ui.indexRows) return;
    ui.indexRows = rows;
    if (state?.view === "meetings") render();
  });
  if (motion) {
    ui.reduce = motion.matches;
    motion.addEventListener("change", ({ matches }) => {
      ui.reduce = matches;
      render();
    });
  }
  startRunningClocks(page);

  root.setAttribute(ROOT.os, ui.os);
  speak(ui.lang);
  bridge?.on((next) => {
    try {
      receive(next);
    } catch (error) {
      // The bridge keeps quiet about a fault in here; the console should not.
      reportError(error);
    }
  });
}

const focused = (): Element | null =>
  document.activeElement === document.body ? null : document.activeElement;
