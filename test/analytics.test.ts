import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as forMs } from "node:timers/promises";
import { startServer } from "../dev/server/start-server.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";
import registry from "../src/diagnostics/analytics-registry.json" with { type: "json" };
import { holds, openApplication, SPEECH } from "./application.ts";

type Sent = { ev: string; fields: Record<string, unknown> };

const isCount = (value: unknown) => Number.isInteger(value) && (value as number) >= 0;
const isScreen = (value: unknown) => registry.screens.includes(String(value));
/** What each field of product analytics may hold, and nothing else. */
const FIELDS: Record<string, (value: unknown) => boolean> = {
  screen: isScreen,
  from: isScreen,
  control: (value) => Object.hasOwn(registry.controls, String(value)),
  feature: (value) => registry.features.includes(String(value)),
  src: (value) => registry.sources.includes(String(value)),
  lang: (value) => registry.langs.includes(String(value)),
  eid: (value) => /^[a-z0-9]{10}$/.test(String(value)),
  on: (value) => typeof value === "boolean",
  ms: isCount,
  n: isCount,
  screens: isCount,
  taps: isCount,
};

const SCREENS =
  "onboarding_intro2 home meetings_list settings delete_reason delete_account sign_in meeting_live minutes";
const TYPED = { en: "Zanzibar", ar: "زنجبار" };

for (const lang of ["en", "ar"] as const)
  test(`a walk through the window tells the server ids, counts and times, and nothing that was typed (${lang})`, async (t) => {
    const bodies: string[] = [];
    const server = await startServer({
      folder: tempFolder(t),
      log({ path, body }) {
        if (path === "/v1/diagnostics") bodies.push(body.toString());
      },
    });
    t.after(server.stop);
    const { page, hand, recorded, finished, store, diag, account, cfg } = await openApplication(t, {
      server,
      lang,
    });
    const window = await page("window");
    const send = (name: string, payload: object = {}) =>
      window.run(`ui.send(${JSON.stringify(name)}, ${JSON.stringify(payload)})`);
    const has = (selector: string) =>
      holds(window, `document.querySelector(${JSON.stringify(selector)}) !== null`);
    /** A screen counts once it is there to be seen: a person goes on only then. */
    const open = async (selector: string, name: string, payload?: object) => {
      await send(name, payload);
      await has(selector);
    };
    const typed = TYPED[lang];
    await until(account.signedIn, "the guest");
    await has(".obnext");
    await window.run(`document.querySelector(".obnext").click()`);
    await send("profile:save", { interests: ["other"], otherInterest: typed, orgName: typed });
    await open(".v-home", "onboarding:finish");
    await send("search", { query: typed });
    await open(".v-meetings", "nav", { view: "meetings" });
    await open(".v-settings", "nav", { view: "settings" });
    await send("tone:save", { tone: typed });
    await open('[role="radiogroup"][aria-labelledby="drh"]', "account:delete:open");
    await open('[data-f="confirm"]', "account:delete:skip");
    await send("account:delete:cancel");
    await open(".authpage", "nav", { view: "signin" });
    await send("signin:dismiss");
    await open(".v-home", "nav", { view: "home" });

    await hand.hear(SPEECH);
    await send("record:start");
    await send("notice:confirm");
    await recorded(6);
    await send("record:pause");
    await send("record:resume");
    await send("record:stop", { now: true });
    const { id } = await finished(store.cur!.id);
    await open(".v-meeting", "nav", { view: "meeting", id });
    await send("speaker:name", { meetingId: id, key: "s1", name: typed });
    await send("recap:open", { meetingId: id });
    await send("recap:copy", { meetingId: id, text: typed, sheet: true });
    // Events that still wait when analytics are switched off never go out.
    assert.equal(await diag.flush(), true);
    await send("analytics:set", { on: false });
    await send("analytics:set", { on: true });
    const isOn = () => cfg.server.analytics?.off === false && !cfg.server.analytics.pending;
    await until(isOn, "the account's answer");
    assert.equal(await diag.flush(), true);

    const said = bodies.join("\n");
    assert.ok(!said.includes(typed), "what was typed stays here");
    const events = bodies.flatMap((body) => (JSON.parse(body) as { events: Sent[] }).events);
    const usage = events.filter(({ ev }) => /^(ui|usage)\./.test(ev));
    for (const { ev, fields } of usage) {
      const allowed: string[] = registry.events[ev as keyof typeof registry.events];
      for (const [name, value] of Object.entries(fields))
        assert.ok(allowed.includes(name) && FIELDS[name]?.(value), `${ev}: ${name}=${value}`);
    }
    const told = (field: string) => new Set(usage.map(({ fields }) => fields[field]));
    for (const screen of SCREENS.split(" ")) assert.ok(told("screen").has(screen), screen);
    for (const control of ["onboarding_next", "start_meeting", "pause", "end_meeting", "open_minutes"])
      assert.ok(told("control").has(control), control);
    assert.ok(told("feature").has("search"));
    assert.deepEqual(told("on"), new Set([undefined, false, true]));

    await send("analytics:set", { on: false });
    const isOff = () => cfg.server.analytics?.off === true && !cfg.server.analytics.pending;
    await until(isOff, "the account's answer");
    // As a press on another switch leaves the account's record; the window is then drawn anew.
    const client = account.client()!;
    client.setMe({ ...client.getMe()! });
    account.refresh();
    await forMs(300);
    assert.equal(cfg.server.analytics?.off, true, "it stays off");
  });
