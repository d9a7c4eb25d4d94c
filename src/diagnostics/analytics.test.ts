import assert from "node:assert/strict";
import { test } from "node:test";
import type { AnalyticsSettings } from "../app/index.ts";
import { minutes, seconds } from "../base/testing/moved-clock.ts";
import type { Me } from "../client/index.ts";
import type { UiState } from "../ui/index.ts";
import { createAnalytics } from "./analytics.ts";
import { testDiag } from "./testing/test-diag.ts";
import type { DiagUploadBody } from "./upload-queue.ts";

type Given = { settings?: AnalyticsSettings; existingInstall?: boolean; enabled?: boolean };

/** A computer with the real queue, and the account's choice as the server holds it. */
function aComputer(account: { off: boolean; isReached?: boolean }, given: Given = {}) {
  const sent: string[] = [];
  const upload = async ({ events }: DiagUploadBody) => {
    for (const { ev, fields } of events) {
      const { eid, ...told } = fields;
      if (/^(ui|usage)/.test(ev)) assert.match(String(eid), /^[a-z0-9]{10}$/);
      sent.push([ev, ...Object.entries(told).map(([name, value]) => `${name}=${value}`)].join(" "));
    }
  };
  const { diag, clock } = testDiag({ upload });
  let settings: AnalyticsSettings = given.settings ?? {};
  const analytics = createAnalytics({
    emit: diag.emit,
    dropQueued: diag.dropWhere,
    store: {
      get: () => settings,
      set(change) {
        settings = { ...settings, ...change };
      },
    },
    clock,
    async patch(off) {
      if (account.isReached === false) throw Object.assign(new Error("late"), { code: "signed_out" });
      account.off = off;
    },
    lang: () => "ar",
    existingInstall: false,
    ...given,
  });
  return {
    ...analytics,
    clock,
    settings: () => settings,
    show: (view: UiState["view"], more: object = {}) =>
      analytics.state({ view, settings: {}, signin: {}, ...more } as UiState),
    /** What has reached the server since the last look. */
    async told() {
      await diag.flush();
      return sent.splice(0);
    },
  };
}

const person = (id: string, kind = "user", analyticsOff?: boolean) =>
  ({ user: { id, kind, ...(analyticsOff !== undefined && { analyticsOff }) } }) as Me;

test("a session goes on when the window is away for 59 seconds, and ends after 60", async () => {
  const { show, visible, action, clock, told, quit } = aComputer({ off: false });
  show("home");
  visible(true);
  await clock.advance(seconds(10));
  action("nav", { view: "settings" });
  show("settings");
  await clock.advance(minutes(45));
  visible(false);
  await clock.advance(seconds(59));
  visible(true);
  await clock.advance(seconds(5));
  visible(false);
  await clock.advance(seconds(60));
  visible(true);
  await clock.advance(seconds(1));
  quit();
  assert.deepEqual(await told(), [
    "ui.tap screen=home control=settings_open",
    "ui.screen screen=home ms=10000 n=1",
    "ui.screen screen=settings from=home ms=1800000 n=2",
    "ui.screen screen=settings from=settings ms=5000 n=3",
    "usage.session ms=2715000 screens=3 taps=1",
    "ui.screen screen=settings ms=1000 n=1",
    "usage.session ms=1000 screens=1 taps=0",
  ]);
});

test("a search and a live meeting's cards count once, however often they change", async () => {
  const { show, visible, action, told } = aComputer({ off: false });
  const cards = { live: { meetingId: "m", feed: [{}], stream: null } };
  const features = async () => (await told()).filter((line) => line.startsWith("usage.feature"));
  visible(true);
  show("home");
  for (const query of ["b", "bu", "bud"]) action("search", { query });
  show("live", cards);
  show("live", cards);
  show("home");
  action("search", { query: "budget" });
  show("live", cards);
  assert.deepEqual(await features(), [
    "usage.feature feature=search screen=home",
    "usage.feature feature=live_cards_open screen=meeting_live",
    "usage.feature feature=search screen=home",
  ]);
});

test("analytics that are switched off on one device drop the waiting events, and the other device follows", async () => {
  const account = { off: false };
  const [one, other] = [aComputer(account), aComputer(account)];
  for (const computer of [one, other]) {
    computer.accountIs(person("sarah"));
    computer.show("home");
    computer.visible(true);
    computer.show("settings");
  }
  await one.setOn(false);
  assert.deepEqual(await one.told(), ["usage.analytics on=false"]);
  assert.deepEqual([account.off, one.settings().pending], [true, false]);
  one.show("home");
  one.action("record:start", {});
  assert.deepEqual(await one.told(), []);

  other.followAccount(person("sarah", "user", true));
  assert.equal(other.isOn(), false);
  assert.deepEqual(await other.told(), []);

  await one.setOn(true);
  assert.deepEqual(await one.told(), [
    "usage.analytics on=true",
    "ui.tap screen=home control=analytics_toggle",
  ]);
  other.followAccount(person("sarah", "user", account.off));
  assert.equal(other.isOn(), true);

  await Promise.all([one.setOn(false), one.setOn(true)]);
  assert.deepEqual([account.off, one.settings().pending], [false, false], "the last word counts");
});

test("a choice about analytics that couldn't be sent stands, and goes out when the account is read again", async () => {
  const account = { off: false, isReached: false };
  const computer = aComputer(account);
  await computer.setOn(false);
  assert.deepEqual(await computer.told(), [
    "usage.analytics on=false",
    "app.analytics_sync_failed code=signed_out",
  ]);
  account.isReached = true;
  computer.accountIs(person("guest", "guest"));
  computer.accountIs(person("sarah"));
  computer.followAccount(person("sarah", "user", false));
  await computer.clock.advance(0);
  assert.deepEqual([account.off, computer.isOn(), computer.settings().pending], [true, false, false]);

  account.isReached = false;
  await computer.setOn(true);
  computer.signedOut();
  computer.accountIs(person("omar"));
  computer.followAccount(person("omar", "user", true));
  assert.deepEqual([account.off, computer.isOn()], [true, false], "another account keeps its own choice");
});

test("a guest's No holds after signing in to an account that says nothing of the kind", async () => {
  const account = { off: false };
  const computer = aComputer(account);
  computer.accountIs(person("guest", "guest"));
  await computer.setOn(false);
  assert.deepEqual(
    [account.off, computer.settings().pending],
    [true, false],
    "the guest's own account has it",
  );

  account.off = false;
  computer.accountIs(person("sarah"));
  computer.followAccount(person("sarah", "user", account.off));
  await computer.clock.advance(0);
  assert.deepEqual([account.off, computer.isOn(), computer.settings().pending], [true, false, false]);
});

test("a guest who signs in takes along the waiting events; no other person's go out under the account", async () => {
  const computer = aComputer({ off: false });
  const use = () => computer.action("record:start", {});
  const tap = "ui.tap control=start_meeting";
  computer.accountIs(person("guest", "guest"));
  use();
  computer.accountIs(person("sarah"));
  assert.deepEqual(await computer.told(), [tap]);

  use();
  computer.accountIs(person("omar"));
  assert.deepEqual(await computer.told(), ["app.analytics_dropped reason=account_changed count=1"]);
  use();
  computer.signedOut();
  computer.accountIs(person("guest 2", "guest"));
  assert.deepEqual(await computer.told(), ["app.analytics_dropped reason=signed_out count=1"]);
  use();
  computer.accountIs(person("guest 3", "guest"));
  assert.deepEqual(await computer.told(), ["app.analytics_dropped reason=account_changed count=1"]);
  assert.ok(!JSON.stringify(computer.settings()).includes("guest 3"));
});

test("the first opening of a new install counts once", async () => {
  const fresh = aComputer({ off: false });
  fresh.firstOpen();
  fresh.firstOpen();
  assert.deepEqual(await fresh.told(), ["usage.first_open src=none lang=ar"]);
  const older = aComputer({ off: false }, { existingInstall: true });
  older.firstOpen();
  assert.deepEqual([await older.told(), older.settings().firstOpen], [[], true]);
});

test("the onboarding tells how far people get, also in a build without analytics", async () => {
  const { show, visible, fromWindow, action, told, settings, accountIs } = aComputer(
    { off: false },
    { enabled: false },
  );
  const press = (a: string, step: string) => {
    assert.equal(fromWindow("ana:tap", { a }), true);
    assert.equal(fromWindow("ana:ob", { step }), true);
  };
  visible(true);
  show("onboarding");
  press("ob:next", "ask");
  press("ob:back", "intro");
  press("ob:org", "Sarah's company");
  press("ob:skip", "interests");
  show("live");
  show("onboarding");
  action("onboarding:finish", {});
  accountIs(person("sarah"));
  assert.equal(fromWindow("nav", {}), false);
  assert.deepEqual(await told(), [
    "app.onboarding phase=shown",
    "app.onboarding phase=step via=next from=intro1 to=intro2",
    "app.onboarding phase=step from=intro2 to=intro1",
    "app.onboarding phase=step via=skip from=intro1 to=interests",
    "app.onboarding phase=shown",
    "app.onboarding phase=done",
  ]);
  assert.deepEqual(settings(), {});
});
