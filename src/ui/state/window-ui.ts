import type { Language } from "../../words/language.ts";

export type WindowOs = "win" | "mac" | "other";

/** Clicks in the live column that no push has confirmed yet. Times are in ms since the epoch. */
export type LiveOptimism = {
  liked: Record<string, number>;
  asked: Record<string, boolean>;
  askedAt?: Record<string, number>;
  /** Until when an asked card stays open. */
  hold: Record<string, number>;
};

/** What the person has chosen during the onboarding; it leaves the window once, with the last step. */
export type OnboardingDraft = {
  step: number;
  org: string | null;
  meet: Record<string, boolean>;
  interests: Record<string, boolean>;
  other: string;
  /** Step ids whose words were shown through once, or asked for whole by a click. */
  played: Record<string, boolean>;
  /** Step ids for which the server's words did not start in time. */
  fell?: Record<string, boolean>;
  /** Step ids at which the server's words stalled. */
  cut?: Record<string, boolean>;
  /** The person has moved between steps, so the main button takes the focus. */
  moved?: boolean;
  /** The words that the server was asked for, by its name of the step and the language. */
  req?: Record<string, boolean>;
  /** How many characters of them had come when the page last looked. */
  wait?: Record<string, { len: number }>;
  /** When the words of each step began to appear, by the step and how they do. */
  t0?: Record<string, number>;
};

/**
 * What stands typed and unsaved, and whose it is: each field's words by its screen, form and name, joined by bars. A
 * chip that was pressed is "on" or "off". Beside them, how far the onboarding has come.
 */
export type Unsaved = {
  whose?: string;
  words: Record<string, string>;
  /** Some of these words stand on the screen. */
  isInSight?: boolean;
  ob?: Pick<OnboardingDraft, "step" | "org" | "meet" | "interests" | "other">;
};

/** A decision line's link to an earlier meeting, as its menu hands it on. */
export type DecisionLink = {
  meetingId: string;
  priorMeetingId: string;
  priorKey: string | null;
  where: "minutes";
};

/**
 * The small menu at the pointer: for a shared meeting, for a decision line, or for a meeting row. Without room below
 * `y` it ends at `above`, so that it never lies on its own button.
 */
export type SmallMenu = { x: number; y: number; above?: number } & (
  | { id: string; shared: true; filedOrgId: string }
  | { id: "dm"; dm: DecisionLink }
  | { id: string; title: string; startedAt: string }
);

/**
 * What the person is doing in this window: the page writes it, the views read it beside the application's state. Only
 * `unsaved` is ever sent to the application.
 */
export type WindowUi = {
  os: WindowOs;
  lang: Language;
  /** The system asks for reduced motion. */
  reduce: boolean;
  /** Home was opened to search the meetings, which its heading then says. */
  tab: "meetings" | null;
  query?: string;
  /** A thumbs-down chosen here and not yet settled: item id to its reason, or true. */
  flagged: Record<string, string | true>;
  /** A fold chosen here that the server has not confirmed: item id to folded. */
  fold: Record<string, boolean>;
  /** The follow-up that asks why it was of no use. */
  reasonsFor: string | null;
  ob: OnboardingDraft | null;
  unsaved: Unsaved;
  /** The sidebar is folded to a rail of icons. */
  sideMin: boolean;
  /** The organisation whose meetings this window shows: an id, "shared", or null for all. */
  org: string | null;
  opt: LiveOptimism;
  /** While a pointer is down nothing is drawn: the click would land on something else. */
  press: { down: boolean; at: number };
  /** Cards that arrived above the one being read. */
  newAbove: number;
  /** Settings groups opened or folded here; absent when nothing is kept. */
  setOpen?: Record<string, boolean>;
  /** The locale's first day of the week, 1 (Monday) to 7 (Sunday). */
  firstDay?: number;
  /** Rows that the month index of Meetings has room for. */
  indexRows: number;
  /** The hint that shared meetings can be dragged may still be shown. */
  dragHelp: boolean;
  dragging?: boolean;
  /** A drawing waits for the end of a press, a drag or a motion. */
  pendingRender?: boolean;
  /** Meeting id to the time at which its minutes arrived, in ms. */
  arrived?: Record<string, number>;
  /** The last click on a reminder that this window has followed, by its number. */
  otSeq?: number;
  /** Home's shortcut popup is open; `pk` is its highlighted entry. */
  pop?: boolean;
  pk?: string | null;
  /** Home's inline list. */
  pick?: "tasks" | "meetings" | null;
  /** All tasks of that list show, not only the first. */
  pickAll?: boolean;
  /** The list has just been opened, and plays its entrance. */
  pickFresh?: boolean;
  /** The list's name, which stands in Home's field meanwhile. */
  pickLabel?: string;
  /** Home's tasks by list, as they stood when the first one was ticked off. */
  places?: Record<string, string[]>;
  /** Ticked in the notice before a first recording: the others know of it. */
  noticeOk?: boolean;
  /** The server was asked for the words after a guest's free minutes. */
  limitAsked?: boolean;
  /** The Meetings row whose preview shows. */
  preview?: string | null;
  /** The next drawing of Meetings begins at its top. */
  toTop?: boolean;
  /** The open card menu: the card id and the menu's name, joined by a bar. */
  cardMenu?: string | null;
  /** An answered decision or task is hidden from this time on, in ms. */
  resolving?: Record<string, number>;
  ctxMenu?: SmallMenu | null;
  /** The meeting whose deletion is being confirmed; `delFocus` is the row that takes the focus back. */
  delMeet?: { id: string; title: string; startedAt?: string } | null;
  delFocus?: string | null;
  /** The speaker whose name is being asked for, and what stands typed. */
  spk?: { meetingId: string; key: string; typed?: string } | null;
  /** Topics of the minutes opened here: the meeting id and the topic's index, joined by a colon. */
  openTopics?: Record<string, boolean>;
  /** Folded day groups of Meetings. */
  mfold?: Record<string, boolean>;
  /** The id of the place in Settings to which the person wanted to go. */
  scrollTo?: string | null;
  /** Share was pressed, and its answer hasn't come. */
  shareTyped?: boolean;
  /** The last link to "Shared with me" that this window has followed, by its number. */
  sharedAsk?: number;
};
