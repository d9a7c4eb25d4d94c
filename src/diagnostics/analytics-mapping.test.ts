import assert from "node:assert/strict";
import { test } from "node:test";
import type { UiState } from "../ui/index.ts";
import { allSamples } from "../ui/testing/all-samples.ts";
import { controlFor, featureFor, screenOf } from "./analytics-mapping.ts";
import registry from "./analytics-registry.json" with { type: "json" };

const OF_PHONES =
  "settings_account settings_interests settings_privacy onboarding_keyboard keyboard_setup on_time speakers sample";

test("every state of the window has a screen of the registry, and only a phone's screens are never shown", () => {
  const shown = new Set<string>();
  for (const [name, sample] of Object.entries(allSamples)) {
    const screen = screenOf(sample("en").state);
    assert.ok(registry.screens.includes(screen), `${name}: ${screen}`);
    shown.add(screen);
  }
  const steps = ["ask", "minutes", "interests", "meet", "listen"] as const;
  for (const step of steps) shown.add(screenOf({ view: "onboarding" } as UiState, step));
  for (const [state, screen] of STATES) {
    assert.equal(screenOf(state as UiState), screen, JSON.stringify(state));
    shown.add(screen);
  }
  const missing = registry.screens.filter((screen) => !shown.has(screen));
  assert.deepEqual(missing, OF_PHONES.split(" "));
});

const blank = { id: "m", summary: "", topic: "", decisions: [], actionItems: [] };
const STATES: [state: object, screen: string][] = [
  [{ view: "live", live: { ending: {}, paused: {} } }, "end_undo"],
  [{ view: "live", live: { paused: {} } }, "meeting_paused"],
  [{ view: "meeting", meeting: { ...blank, live: {}, summary: "So far" } }, "meeting_detail"],
  [{ view: "meeting", meeting: { ...blank, summary: " " }, recap: { meetingId: "n" } }, "meeting_detail"],
  [{ view: "meeting", meeting: { ...blank, topic: "Budget" }, recap: { meetingId: "n" } }, "minutes"],
  [{ view: "meeting", meeting: { id: "m" }, recap: { meetingId: "m" } }, "minutes_share"],
  [{ view: "settings", settings: { deleteAccount: { step: "confirm" } } }, "delete_account"],
  [{ view: "settings", settings: { deleteAccount: { step: "reason" } } }, "delete_reason"],
  [{ view: "signin", signin: { reason: "quota" } }, "guest_limit"],
];

const PRESSES: [action: string, payload: unknown, control: string | null, feature?: string][] = [
  ["record:start", undefined, "start_meeting"],
  ["active:end", { id: "m" }, "end_meeting"],
  ["nav", { view: "meeting", id: "m" }, "open_minutes"],
  ["nav", { view: "settings" }, "settings_open"],
  ["nav", { view: "home" }, null],
  ["recap:mail", { text: "Dear all" }, "share_target_mail"],
  ["recap:mail", { text: "Dear all", actionId: "a" }, null],
  ["recap:copy", { text: "Dear all", actionId: "a" }, null],
  ["followup:expand", { itemId: "i" }, "card_expand"],
  ["followup:expand", { itemId: "i", expanded: false }, null],
  ["asked", { itemId: "i" }, "card_ask", "card_ask"],
  ["asked", { itemId: "i", asked: false }, null],
  ["feedback", { verdict: "up" }, "card_thumb_up", "card_thumb"],
  ["feedback", { verdict: "down" }, "card_thumb_down", "card_thumb"],
  ["feedback", { verdict: "sideways" }, null],
  ["signin", { provider: "google" }, "sign_in_google"],
  ["signin", { provider: "another" }, null],
  ["search", { query: "budget" }, null, "search"],
  ["search", { query: "  " }, null],
  ["export:pdf", { meetingId: "m" }, null, "export"],
  ["toString", {}, null],
];

test("a press is named by its action, never by what it carries", () => {
  for (const [action, payload, control, feature = null] of PRESSES) {
    const what = `${action} ${JSON.stringify(payload)}`;
    assert.deepEqual([controlFor(action, payload), featureFor(action, payload)], [control, feature], what);
    if (control) assert.ok(Object.hasOwn(registry.controls, control), control);
    if (feature) assert.ok(registry.features.includes(feature), feature);
  }
});
