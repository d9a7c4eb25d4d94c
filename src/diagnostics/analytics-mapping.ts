import { isRecord } from "../base/is-record.ts";
import type { ActionName, MeetingView, PageActions, UiState } from "../ui/index.ts";
import type { ControlId } from "./analytics-events.ts";

/** Gives what people see and press in the window the names by which product analytics count it. */

/** The window's steps of the onboarding, by the names that every client gives them. */
export const OB_STEP = {
  intro: "intro1",
  ask: "intro2",
  minutes: "intro3",
  interests: "interests",
  meet: "how_you_meet",
  listen: "permissions",
} as const;
export type ObStep = keyof typeof OB_STEP;

/** The screen that a state shows, as the registry names it. */
export function screenOf(state: UiState, step: ObStep = "intro"): string {
  const { view, live, meeting, recap } = state;
  switch (view) {
    case "home":
      return "home";
    case "live":
      if (live?.ending) return "end_undo";
      return live?.paused ? "meeting_paused" : "meeting_live";
    case "meetings":
      return "meetings_list";
    case "meeting":
      if (meeting && recap?.meetingId === meeting.id) return "minutes_share";
      return meeting && hasMinutes(meeting) ? "minutes" : "meeting_detail";
    case "settings": {
      const { deleteAccount } = state.settings;
      if (!deleteAccount) return "settings";
      return deleteAccount.step === "reason" ? "delete_reason" : "delete_account";
    }
    case "signin":
      return state.signin.reason === "quota" ? "guest_limit" : "sign_in";
    case "onboarding":
      return `onboarding_${OB_STEP[step]}`;
  }
}

function hasMinutes({ live, summary, topic, decisions, actionItems }: MeetingView): boolean {
  if (live) return false;
  return Boolean(summary.trim() || topic.trim() || decisions.length || actionItems.length);
}

type Payload = Record<string, unknown>;
type Press = ActionName | keyof PageActions;

/** The registered control behind an action; a function decides by what the action carries. */
const CONTROLS = new Map<string, ControlId | ((payload: Payload) => ControlId | false | undefined)>(
  Object.entries({
    "record:start": "start_meeting",
    "record:pause": "pause",
    "record:resume": "resume",
    "record:stop": "end_meeting",
    "active:end": "end_meeting",
    "record:undoEnd": "undo_end",
    nav: ({ view }) => (view === "meeting" ? "open_minutes" : view === "settings" && "settings_open"),
    "recap:open": "share_minutes",
    // With an action's id it is the draft of a card, not the minutes.
    "recap:mail": ({ actionId }) => !actionId && "share_target_mail",
    "recap:copy": ({ actionId }) => !actionId && "copy_minutes",
    "followup:expand": ({ expanded }) => expanded !== false && "card_expand",
    asked: ({ asked }) => asked !== false && "card_ask",
    feedback: ({ verdict }) => (verdict === "up" ? "card_thumb_up" : verdict === "down" && "card_thumb_down"),
    regen: "regenerate",
    "speaker:name": "name_speaker",
    signin: ({ provider }) =>
      provider === "apple" ? "sign_in_apple" : provider === "google" && "sign_in_google",
    "ob:next": "onboarding_next",
    "onboarding:finish": "onboarding_next",
    "ob:skip": "onboarding_skip",
    "account:delete:open": "delete_account_open",
    "account:delete": "delete_confirm",
    "account:delete:cancel": "delete_cancel",
    "profile:save": "interests_save",
  } satisfies Partial<Record<Press, ControlId | ((payload: Payload) => ControlId | false | undefined)>>),
);

export function controlFor(action: string, payload: unknown): ControlId | null {
  const control = CONTROLS.get(action);
  return (typeof control === "function" ? control(isRecord(payload) ? payload : {}) : control) || null;
}

export type FeatureId = "search" | "export" | "card_ask" | "card_thumb" | "live_cards_open";

export function featureFor(action: string, payload: unknown): FeatureId | null {
  const { query } = isRecord(payload) ? payload : {};
  if (action === "search") return typeof query === "string" && query.trim() ? "search" : null;
  if (action === "export:md" || action === "export:pdf") return "export";
  const control = controlFor(action, payload);
  if (control === "card_ask") return control;
  return control === "card_thumb_up" || control === "card_thumb_down" ? "card_thumb" : null;
}
