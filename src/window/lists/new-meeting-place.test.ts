import assert from "node:assert/strict";
import { test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { aWindow } from "../testing/a-window.ts";

type Given = Parameters<typeof aWindow>[1];

/** An account with a private workspace and one of a company that lets no text of its meetings go. */
async function anAccount(t: Parameters<typeof aWindow>[0] & Parameters<typeof tempFolder>[0]) {
  const reached: string[] = [];
  const server = await startServer({
    folder: tempFolder(t),
    companies: [{ slug: "shut-bank", name: "Shut Bank", cloudPolicy: "no" }],
    log: ({ body }) => void reached.push(String(body)),
  });
  t.after(server.stop);

  /** One of the account's computers, where everybody says `words`. */
  async function computer(words: string, given: Given = {}) {
    const made = await aWindow(t, { server, hear: (piece) => `${words} ${piece}: we decided.`, ...given });
    const { act, state, store, signIn } = made;
    if (!given.home) {
      await signIn();
      await act("onboarding:finish", {});
    }
    const idOf = (kind: string) => state().me!.organisations.find((org) => org.kind === kind)!.id;
    return {
      ...made,
      company: idOf("company"),
      personal: idOf("personal"),
      /** What the page sends when somebody chooses in the workspace menu. */
      async choose(orgId: string) {
        await act("org:default", { orgId });
        await act("org:view", { orgId });
      },
      async record() {
        const meeting = store.start({ lang: "en" });
        for (let i = 0; i < 8; i++) store.segment(i, sound(3), i * 3, i === 7, i * 3 + 3);
        await until(() => meeting.status === "done", "the end");
        await made.client.bridge.idle();
        return meeting;
      },
    };
  }
  return { computer, hasReached: (words: string) => reached.some((body) => body.includes(words)) };
}

test("a company's meeting stays here after a look at other meetings in the list", async (t) => {
  const { computer, hasReached } = await anAccount(t);
  const { act, state, choose, record, company, personal } = await computer("Layoffs");
  await choose(company);
  await act("meetings:open");
  assert.equal(state().meetings?.filters.orgId, company);
  for (const orgId of [personal, null]) {
    await act("meetings:filter", { orgId });
    await act("nav", { view: "home" });
    await act("nav", { view: "meetings" });
    assert.deepEqual([state().meetings?.filters.orgId, state().viewOrg], [orgId, company]);
  }
  const meeting = await record();
  assert.deepEqual([meeting.context?.org, meeting.pending], ["shut-bank", "local"]);
  assert.equal(hasReached("Layoffs"), false);

  await act("org:view", { orgId: company });
  assert.equal(state().meetings?.filters.orgId, company, "the menu counts for the list, too");
});

test("a new meeting belongs where its own computer's window says, whatever another one chose", async (t) => {
  const { computer, hasReached } = await anAccount(t);
  const office = await computer("Layoffs");
  const home = await computer("Birthday");
  await office.choose(office.company);
  await home.choose(home.personal);
  await office.end();
  const next = await computer("Layoffs", { home: office.home });
  assert.equal(next.state().me?.user.onboarding?.defaultOrgId, home.personal);
  // The page remembers what it showed.
  await next.act("org:view", { orgId: office.company });
  assert.equal((await next.record()).pending, "local");
  assert.equal(hasReached("Layoffs"), false);

  await next.choose(next.company);
  await home.client.readMe();
  const own = await home.record();
  await until(() => own.summary !== null, "the minutes");
  assert.deepEqual([own.context?.org, hasReached("Birthday")], ["personal", true]);

  await home.act("org:view", { orgId: null });
  assert.equal((await home.record()).context?.org, "shut-bank", "the account's default");
});
