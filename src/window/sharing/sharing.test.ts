/*
 * Runs two app windows against one local server to see a meeting shared from one account arrive at
 * the other and disappear from it again. Most tests start with `twoPeople`, which signs in Sarah
 * and Omar, one window each, and has Sarah record the meeting. Her own state is checked as soon as
 * an action has resolved, but what Omar's window learns comes through the server, so the tests
 * wait for it with `shows`. `server.control.trouble` delays or fails chosen requests, which puts
 * late answers and refusals in a fixed order.
 */
import assert from "node:assert/strict";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type TestContext, test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import { meeting } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

const OMAR = "omar@quorvane.example";

/** Sarah has the minutes of a meeting; Omar is another person at another computer. */
async function twoPeople(t: TestContext) {
  const server = await startServer({
    folder: tempFolder(t),
    companies: [{ slug: "quorvan", name: "Quorvan", cloudPolicy: "yes" }],
  });
  t.after(server.stop);
  const sarah = await aWindow(t, { server });
  await sarah.signIn();
  await sarah.act("onboarding:finish", {});
  const omar = await aWindow(t, { server });
  await omar.signIn(OMAR, "Omar Nasser");
  await omar.act("onboarding:finish", {});
  const written = await meeting(sarah.store);
  // The id is the one the server gave, not that of Sarah's local record, because Omar's window has
  // no such record to look it up by.
  return { server, sarah, omar, meetingId: written.server!.id!, title: written.title };
}

test("minutes are shared, read, filed and withdrawn, and then nothing on the other computer names them", async (t) => {
  const { sarah, omar, meetingId, title } = await twoPeople(t);
  await sarah.act("share:open", { meetingId });
  // A function, since each action replaces what the sheet shows and every assertion has to read it
  // afresh.
  const sheet = () => sarah.state().share!;
  assert.deepEqual([sheet().status, sheet().items, sheet().limit], ["ready", [], 50]);
  await sarah.act("share:add", { q: OMAR });
  assert.deepEqual(
    [sheet().items.map(({ name, kind }) => [name, kind]), sheet().justShared, sheet().q],
    [[["Omar Nasser", "member"]], true, ""],
  );

  // The total grows only when Omar's window has heard from the server, so nothing about the share
  // may be asserted in his window before this.
  await omar.shows("the share", ({ home }) => home.sharedTotal === 1);
  await omar.shows("the notification", () => omar.told.includes("shared by Sarah Haddad"));
  await omar.act("nav", { view: "meeting", id: meetingId });
  assert.deepEqual([omar.state().view, omar.state().meeting?.readOnly], ["meeting", true]);
  // Both actions would change a meeting that belongs to somebody else. They have to be refused
  // with the same code, although Omar can open the minutes.
  for (const refused of [
    await omar.act("todo", { meetingId, index: 0, on: true }),
    await omar.act("meeting:delete", { meetingId }),
  ])
    assert.deepEqual(refused, { ok: false, error: "forbidden" });

  const company = omar.state().me!.organisations.find(({ kind }) => kind === "company")!;
  await omar.act("meetings:open");
  await omar.act("share:file", { meetingId, orgId: company.id });
  assert.deepEqual([omar.state().shareNote?.kind, omar.state().shareNote?.undo], ["added", { op: "unfile" }]);
  await omar.act("org:view", { orgId: company.id });
  assert.deepEqual(
    omar.state().meetings!.items.map(({ shared }) => shared?.filedOrgId),
    [company.id],
  );
  // The undo is tried and the meeting is then filed once more, so that the withdrawal below has to
  // clear a meeting that stands in Omar's company as well as in his shared list.
  await omar.act("share:file:undo");
  await omar.act("share:file", { meetingId, orgId: company.id });

  // Looks through every file under Omar's home folder for the title or the server's id, and
  // returns the names of those that contain either. A new file that keeps shared meetings makes
  // the next check fail until it is cleared on withdrawal, too.
  const files = () =>
    readdirSync(omar.home, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .filter(({ parentPath, name }) => {
        const text = readFileSync(join(parentPath, name), "utf8");
        return text.includes(title) || text.includes(meetingId);
      })
      .map(({ name }) => name);
  assert.deepEqual(files(), ["server-meetings-cache.json"]);
  await sarah.act("share:remove", { shareId: sheet().items[0]!.id });
  assert.deepEqual([sheet().items, sheet().undo], [[], true]);
  await omar.shows("the end of the share", ({ shareNote }) => shareNote?.kind === "revoked");
  // The note can still say who shared, since it is kept in the window's state; the files are
  // checked just below.
  assert.equal(omar.state().shareNote!.name, "Sarah Haddad");
  assert.deepEqual(omar.state().meetings!.items, []);
  assert.deepEqual(files(), []);

  // Taken back while the other reads: the screen goes, and says why.
  await sarah.act("share:undo");
  // `deeplink:shared` leads nowhere while the total is 0, so the share has to be back before the
  // link is followed.
  await omar.shows("the share again", ({ home }) => home.sharedTotal === 1);
  await omar.act("deeplink:shared");
  assert.deepEqual([omar.state().view, omar.state().viewOrg, omar.state().sharedAsk], ["home", "shared", 1]);
  await omar.act("nav", { view: "meeting", id: meetingId });
  await sarah.act("share:remove", { shareId: sheet().items[0]!.id });
  // The note's kind depends on where Omar was: "revoked" when he stood in a list, "accessRemoved"
  // when the minutes were open and had to be closed.
  await omar.shows("Home", ({ view, shareNote }) => view === "home" && shareNote?.kind === "accessRemoved");
  await omar.shows("every organisation", ({ viewOrg }) => viewOrg === null);
  // The share arrived twice, at first and after the undo, yet only one notification may have been
  // shown for it.
  assert.equal(omar.told.filter((event) => event.startsWith("shared by")).length, 1, "told once");
});

test("a share that is withdrawn while the other computer sleeps leaves its saved lists, too", async (t) => {
  const { server, sarah, omar, meetingId } = await twoPeople(t);
  const other = (await meeting(sarah.store)).server!.id!;
  // With one title for both, the list would show a series.
  await sarah.client.api.updateMeeting(other, { title: "Budget" });
  // `share:add` works on the sheet that is open, so each meeting needs its own `share:open`. After
  // the loop the sheet is that of `other`, which is the share removed below.
  for (const id of [meetingId, other]) {
    await sarah.act("share:open", { meetingId: id });
    await sarah.act("share:add", { q: OMAR });
  }
  await omar.shows("both shares", ({ home }) => home.sharedTotal === 2);
  await omar.act("meetings:open");
  assert.equal(omar.state().meetings!.items.length, 2);
  const file = join(omar.home, "server-meetings-cache.json");
  const saved = () => readFileSync(file, "utf8");
  const asleep = saved();
  // From here on the first window no longer follows the account, so the withdrawal happens without
  // it.
  omar.account.stop();
  await sarah.act("share:remove", { shareId: sarah.state().share!.items[0]!.id });
  // Puts the list back as it was before the withdrawal. The next window then starts from a file
  // that names both meetings, whatever the first one did in the meantime.
  writeFileSync(file, asleep);
  assert.ok(saved().includes(other));
  // Nobody signs in here: the window starts on the same home folder and has to find out by itself
  // which shares are left.
  const next = await aWindow(t, { server, home: omar.home });
  await until(() => !saved().includes(other), "the end of the share");
  assert.ok(saved().includes(meetingId), "what is still shared stays");
  await next.shows("what is still shared", ({ home }) => home.sharedTotal === 1);
});

test("the share sheet takes addresses alone, and only the answers to its own questions", async (t) => {
  const { sarah, server, meetingId } = await twoPeople(t);
  await sarah.act("share:open", { meetingId });
  const sheet = () => sarah.state().share!;
  // Spaces around the text don't count, and part of a name or an address is enough to find a
  // colleague.
  await sarah.act("share:query", { q: " oma " });
  assert.deepEqual(
    sheet().suggestions.colleagues.map(({ email }) => email),
    [OMAR],
  );
  await sarah.act("share:query", { q: "zz" });
  assert.equal(sheet().noMatch, true);
  await sarah.act("share:add", { q: "zz" });
  assert.equal(sheet().error, "invalidEmail");
  // The pause after the last key ends after the refusal.
  await sarah.act("share:query", { q: "zz" });
  assert.equal(sheet().error, "invalidEmail");
  // Copied from an Arabic mail, it carries marks of direction.
  const copied = { q: "\u202Azz@elsewhere.example\u202C" };
  await sarah.act("share:edit", copied);
  assert.equal(sheet().error, null);
  await sarah.act("share:add", copied);
  assert.equal(sheet().items[0]?.email, "zz@elsewhere.example");
  await sarah.act("share:query", copied);
  // This query comes after its text was already shared. It must not put the text back into the
  // emptied field, nor hide that the sharing worked.
  assert.deepEqual([sheet().q, sheet().items.length, sheet().justShared], ["", 1, true]);

  const me = sarah.state().me!;
  await sarah.act("share:add", { email: me.user.email! });
  assert.equal(sheet().error, "selfShare");
  server.control.trouble("POST /v1/meetings/:id/shares", { delayMs: 200, status: 500, times: 1 });
  // Not awaited on purpose. The failure takes 200 ms, and by then the sheet has been closed and
  // opened again for the same meeting, so the meeting's id alone can't tell the two sheets apart.
  const late = sarah.act("share:add", { email: OMAR });
  await sarah.act("share:close");
  await sarah.act("share:open", { meetingId });
  await late;
  assert.deepEqual([sheet().error, sheet().busy], [null, false], "the failure belongs to the sheet before");

  const company = me.organisations.find(({ kind }) => kind === "company")!;
  await sarah.act("org:sharing", { orgId: company.id, outside: false });
  const shown = () => sarah.state().settings.organisations.find(({ id }) => id === company.id)!;
  assert.equal(shown().shareOutside, false);
  // With every request cut, `allowOutside` keeps the old value in the account and remembers the
  // company's id as the one that wasn't saved. Calling `online` ends the trouble.
  const online = server.control.trouble("*", { cut: "before" });
  await sarah.act("org:sharing", { orgId: company.id, outside: true });
  online();
  assert.deepEqual([shown().shareOutside, sarah.state().settings.sharingSaveFailed], [false, company.id]);

  await sarah.act("share:close");
  // One "not_found" on reading the shares closes the sheet and takes the share button from the
  // minutes, too.
  server.control.trouble("GET /v1/meetings/:id/shares", { status: 404, code: "not_found", times: 1 });
  await sarah.act("share:open", { meetingId });
  await sarah.act("nav", { view: "meeting", id: meetingId });
  assert.deepEqual([sarah.state().share, sarah.state().meeting!.canShare], [null, false]);
});

test("a person who types before the share sheet is read finds people all the same", async (t) => {
  const { sarah, server, meetingId } = await twoPeople(t);
  await sarah.act("share:open", { meetingId });
  // Leaves one share on the server, so that `items.length` of 1 proves below that the delayed list
  // was read.
  await sarah.act("share:add", { email: "zz@elsewhere.example" });
  await sarah.act("share:close");
  server.control.trouble("GET /v1/meetings/:id/shares", { delayMs: 300, times: 1 });
  const opened = sarah.act("share:open", { meetingId });
  // Typed during the 300 ms in which the list is still on its way; the answer must keep both the
  // text and its suggestions.
  await sarah.act("share:query", { q: "oma" });
  await opened;
  const { status, items, suggestions, q } = sarah.state().share!;
  assert.deepEqual([status, items.length, q], ["ready", 1, "oma"]);
  assert.deepEqual(
    suggestions.colleagues.map(({ email }) => email),
    [OMAR],
  );
});

test("the share sheet says what the last press did, also while no people can be suggested", async (t) => {
  const { sarah, server, meetingId } = await twoPeople(t);
  await sarah.act("share:open", { meetingId });
  const sheet = () => sarah.state().share!;
  // Puts the sheet's messages in a row and drops those that aren't set. With `justShared` true and
  // two items it gives ["shared", 2]; a count of 0 would be dropped as well.
  const said = () => {
    const { error, justShared, resent, undo, items } = sheet();
    return [error, justShared && "shared", resent && "sent again", undo && "removed", items.length].filter(
      Boolean,
    );
  };
  const ends = server.control.trouble("POST /v1/meetings/:id/share-suggestions", { status: 500 });
  for (const email of ["zz@elsewhere.example", "yy@elsewhere.example"])
    await sarah.act("share:add", { email });
  await sarah.act("share:query", { q: "" });
  assert.deepEqual(said(), ["shared", 2]);
  ends();
  const [first, second] = sheet().items;
  await sarah.act("share:remove", { shareId: first!.id });
  assert.deepEqual(said(), ["removed", 1]);
  await sarah.act("share:resend", { shareId: second!.id });
  // Each press replaces the message of the one before: "removed" has gone although the undo was
  // never used.
  assert.deepEqual(said(), ["sent again", 1]);
  await sarah.act("share:add", { email: "xx@elsewhere.example" });
  assert.deepEqual(said(), ["shared", 2]);
});

test("a share that comes during a meeting is told of afterwards", async (t) => {
  const { sarah, omar, meetingId } = await twoPeople(t);
  // Omar is already recording when the share is made, so his total may change but no notification
  // may interrupt him.
  omar.store.start({ lang: "en" });
  await sarah.act("share:open", { meetingId });
  await sarah.act("share:add", { email: OMAR });
  await omar.shows("the share", ({ home }) => home.sharedTotal === 1);
  assert.ok(!omar.told.some((event) => event.startsWith("shared by")));
  // Ending the meeting is enough to bring the notification that was held back; no further share is
  // made.
  omar.store.discard(true);
  await omar.shows("the notification", () => omar.told.includes("shared by Sarah Haddad"));
});
