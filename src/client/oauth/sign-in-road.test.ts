/*
 * Takes one guest through the real client and a development server: a meeting is created, the
 * guest signs in with Google, the tokens expire, a change arrives over the event stream and the
 * account logs out. The steps build on each other, since the same meeting and token store serve
 * from start to end.
 */
import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { systemClock } from "../../base/clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { createEvents } from "../streams/events.ts";
import { testApi } from "../testing/test-api.ts";
import { createOAuth } from "./browser-sign-in.ts";

test("a guest's meeting follows its owner into an account, through lost answers and tokens run out", async (t) => {
  const server = await startServer({ folder: join(tempFolder(t), "server") });
  t.after(() => server.stop());
  const { api, tokens } = await testApi(t, () => undefined, { baseUrl: server.url });
  const guest = await api.guest();
  assert.equal(guest?.user.kind, "guest");

  const meeting = {
    id: randomUUID(),
    localId: "2026-11-03_09-00-00",
    title: "Website",
    startedAt: "2026-11-03T09:00:00.000Z",
    timezone: "UTC",
    orgId: null,
    orgState: "unsorted",
    resolvedBy: "auto",
    source: { capture: "system_mic", surface: null, auto: false },
    context: null,
    status: "recording",
  } as const;
  // The answer to the first attempt is lost. The repeat sends the same id and must get that
  // meeting back; the list further down shows that no second one was made.
  server.control.trouble("POST /v1/meetings", { cut: "after", times: 1 });
  await assert.rejects(api.createMeeting(meeting), { code: "network" });
  assert.equal((await api.createMeeting(meeting)).id, meeting.id);

  const oauth = createOAuth({
    // `fetch` follows redirects, so requesting the address is enough to end up at the loopback,
    // with no page to click through.
    openAddress: async (address) => void fetch(address),
    fetch,
    clock: systemClock,
    clientSecret: () => "shh",
    google: server.google,
  });
  // Read before the sign-in, while the store still holds the guest's tokens.
  const guestToken = tokens.get()!.refreshToken;
  const { me } = await api.signInGoogle({ ...(await oauth.google()), guestToken });
  assert.notEqual(me?.user.kind, "guest");

  // A refresh whose answer was lost is repeated with the token that it had already replaced.
  server.control.expireTokens();
  server.control.trouble("POST /v1/auth/refresh", { cut: "after", times: 1 });
  await assert.rejects(api.getMe(), { code: "network" });
  assert.deepEqual(
    (await api.listMeetings()).items.map(({ id }) => id),
    [meeting.id],
  );

  const events = createEvents({ api, clock: systemClock, log: () => {} });
  const changed = await new Promise<string>((heard) => {
    // The title changes only once the stream is open; sent earlier, the change could pass before
    // anyone listens.
    const watch = events.watchUser({
      onOpen: () => void api.updateMeeting(meeting.id, { title: "New website" }),
      onLiveChanged: ({ id }) => heard(id),
    });
    t.after(watch.stop);
  });
  assert.equal(changed, meeting.id);
  assert.deepEqual(await api.logout(), { signedOut: true });
});
