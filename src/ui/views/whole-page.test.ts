import assert from "node:assert/strict";
import { test } from "node:test";
import { capsule, home, recording } from "../testing/home-samples.ts";
import { type Sample, sample } from "../testing/sample.ts";
import { appHtml } from "./whole-page.ts";

const draw = ({ state, ui }: Sample) => appHtml(state, ui);

test("when the live view's meeting is gone, Home shows, with the running meeting at its foot", () => {
  const activeMeeting = capsule("en");
  const stale = draw(sample("en", { view: "live", activeMeeting }));
  assert.match(stale, /class="shell v-home".*class="amdock"/s);
  const live = draw(sample("en", { view: "live", activeMeeting, live: recording("en") }));
  assert.match(live, /class="shell v-live[ "]/);
  assert.doesNotMatch(live, /amdock/);
});

test("on every screen red means that this computer records", () => {
  const follower = { platform: "macos", ended: false, at: 0, ticking: true };
  const cases: [change: object, name: boolean, row: string][] = [
    [{}, true, "liverow"],
    [{ paused: { reason: "manual" } }, false, "liverow paused"],
    [{ stopped: { time: "1:20" } }, false, "liverow paused"],
    [{ status: "summarizing" }, false, "liverow over"],
    [{ follower }, false, "liverow following"],
    [{ follower: { ...follower, paused: true } }, false, "liverow following paused"],
  ];
  for (const view of ["home", "live"] as const)
    for (const [change, name, row] of cases) {
      const html = draw(sample("en", { view, live: { ...recording("en"), ...change } as never }));
      const seen = [/class="shell[^"]* hears/.test(html), /class="nav on (liverow[^"]*)"/.exec(html)?.[1]];
      assert.deepEqual(seen, [name, row], `${view}: ${JSON.stringify(change)}`);
    }
});

test("only the notice of a meeting that was too short floats above the page", () => {
  const notice = (code: string) =>
    draw(sample("en", { notice: { kind: "info", code, text: "Something went wrong." } }));
  assert.match(notice("too_short"), /class="notice toast"[^>]*>.*Too short/);
  assert.match(notice("other"), /class="notice" /);
});

test("Arabic turns every layer, English none", () => {
  const layers = { home: home("ar"), signOutAsk: true, shareNote: { kind: "added" } as const };
  for (const lang of ["ar", "en"] as const) {
    const html = draw(sample(lang, layers, { delMeet: { id: "m", title: "" } }));
    const turned = [...html.matchAll(/class="(shell|dveil)[^>]*>/g)].map(([tag]) =>
      tag.includes('dir="rtl" lang="ar"'),
    );
    assert.deepEqual(
      turned,
      [lang, lang, lang].map((one) => one === "ar"),
    );
  }
});

test("signed out, only the sign-in shows", () => {
  const { state, ui } = sample("en", { signedIn: false, view: "home", signOutAsk: true });
  assert.doesNotMatch(appHtml(state, ui), /shell|dveil/);
  assert.match(appHtml({ ...state, signedIn: true, view: "signin" }, ui), /authpage/);
});
