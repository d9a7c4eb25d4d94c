import assert from "node:assert/strict";
import { test } from "node:test";
import type { UiState } from "../../state/ui-state.ts";
import type { WindowUi } from "../../state/window-ui.ts";
import { allSamples } from "../../testing/all-samples.ts";
import { windowPage } from "../testing/window-page.ts";
import { createOrganisationChoice } from "./organisation.ts";

test("the window asks once for the organisation that it remembers, and follows a link to Shared with me", () => {
  const ui = { org: "o2" } as WindowUi;
  const sent: string[] = [];
  const kept: Record<string, string | null> = {};
  const choice = createOrganisationChoice(
    { ui, send: (name, ...[payload]) => void sent.push(`${name} ${JSON.stringify(payload)}`) },
    { read: (key) => kept[key] ?? null, write: (key, value) => void (kept[key] = value) },
  );
  const follow = (viewOrg: string | null, { sharedAsk = 0, sharedTotal = 1 } = {}): string[] => {
    const organisations = [{ id: "o1" }, { id: "o2" }];
    const state = { me: {}, settings: { organisations }, home: { sharedTotal }, viewOrg, sharedAsk };
    choice.follow(state as unknown as UiState);
    return sent.splice(0);
  };

  assert.deepEqual(follow(null), ['org:view {"orgId":"o2"}']);
  assert.deepEqual(follow(null), []);
  assert.deepEqual(follow("o2"), []);
  assert.deepEqual(follow(null), ['org:view {"orgId":"o2"}'], "a later difference is told again");
  assert.deepEqual(follow("o2", { sharedAsk: 3 }), [], "an ask from before this window is over");
  assert.equal(ui.org, "o2");
  assert.deepEqual(follow("shared", { sharedAsk: 4 }), []);
  assert.deepEqual([ui.org, kept], ["shared", { org: "shared" }]);
  assert.deepEqual(follow("shared", { sharedAsk: 4, sharedTotal: 0 }), ['org:view {"orgId":null}']);

  choice.pick("o1");
  choice.pick("shared");
  assert.deepEqual(sent, ['org:default {"orgId":"o1"}'], "new meetings never go to what others shared");
});

test("a filter of the meetings list changes the list alone; the workspace menu says where new meetings go", async (t) => {
  const page = await windowPage(t);
  const { state } = allSamples["meetings: list"]!("en");
  await page.push(state);
  const { id: orgId } = state.settings.organisations[1]!;
  const press = async (menu: string, action: string) => {
    page.forget();
    await page.click(`${menu} summary`);
    await page.click(`${menu} [data-a="${action}"][data-p*="${orgId}"]`);
    // Reading on as the list comes into sight is no choice.
    return page.sent().filter(([name]) => name !== "meetings:more");
  };
  assert.deepEqual(await press('[data-keep="mf-org"]', "meetings:filter"), [["meetings:filter", { orgId }]]);
  assert.deepEqual(await press(".orgsw", "org:pick"), [
    ["org:default", { orgId }],
    ["org:view", { orgId }],
  ]);
});
