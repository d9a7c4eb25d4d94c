import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { loginPage, pointingTo } from "../../dev/server/testing/in-front.ts";
import type { Trouble } from "../../dev/server/trouble.ts";
import { until } from "../base/testing/until.ts";
import { said } from "./testing/a-run.ts";
import { killedComputer, textsOf } from "./testing/killed-computer.ts";

/** Two ways in which the server can't be reached for a while. */
const AWAY: Record<string, [Trouble, Trouble]> = {
  // Nobody hears that a call has failed, where a line swallows everything.
  "without a connection": [{ delayMs: 60 * 60_000 }, { cut: "before" }],
  "behind a login page": [{ instead: loginPage }, { instead: pointingTo("/v1/me") }],
};

for (const [where, [away, stillAway]] of Object.entries(AWAY))
  test(`after a week ${where}, with the application killed in between, both sides are alike`, async (t) => {
    const server = await killedComputer(t, [
      { slug: "acme", name: "Acme", cloudPolicy: "yes" },
      { slug: "orrin", name: "Orrin", cloudPolicy: "no" },
    ]);
    const { control, requests, start, people } = server;
    const find = (id: string) => server.meetings().find((meeting) => meeting.id === id);
    /** By the id on the server: the id of a deleted meeting is free for the next one. */
    const copy = (serverId: string | undefined) => server.kept().find(({ id }) => id === serverId)!;
    const copyOf = (id: string) => copy(find(id)?.server?.id);

    const first = await start();
    await first.ask("signIn");
    const ids: string[] = [];
    for (let i = 0; i < 5; i++) {
      const id = await first.ask("record", 3, { org: "personal", isOver: true });
      await until(() => Boolean(find(id)?.summary), "the minutes");
      ids.push(id);
    }
    const [deleted, ticked, renamed, moved, closed] = ids as [string, string, string, string, string];
    const minutes = find(closed)!.summary;
    const deletedCopy = copyOf(deleted).id;

    let endTrouble = control.trouble("*", away);
    await first.ask("remove", deleted);
    await first.ask("tick", ticked, 0, true);
    await first.ask("rename", renamed, "Budget");
    await new Promise((done) => setTimeout(done, 300));
    await first.kill();

    endTrouble();
    endTrouble = control.trouble("*", stillAway);
    const second = await start();
    await second.ask("rename", renamed, "Budget 2027");
    await second.ask("tick", ticked, 1, true);
    await second.ask("tick", ticked, 0, false);
    await second.ask("file", moved, "acme");
    await second.ask("file", closed, "orrin");
    await second.ask("rename", closed, "Secret plan");
    const recorded = await second.ask("record", 4, { org: "personal", isOver: true });
    await until(() => find(recorded)?.status === "done", "the end without a server");
    await second.kill();

    endTrouble();
    await start();
    const { consents, personalOrg } = people()[0]!;
    assert.deepEqual(consents, {});
    await until(() => Boolean(copy(deletedCopy).deletedAt), "the deletion");
    await until(() => copyOf(ticked).todo?.[0] === false, "the last tick");
    assert.deepEqual(copyOf(ticked).todo, { 0: false, 1: true });
    await until(() => copyOf(renamed).title === "Budget 2027", "the title");
    await until(() => ![personalOrg, copyOf(closed).orgId].includes(copyOf(moved).orgId), "the filing");
    await until(() => copyOf(closed).summary === null, "the end of what may not be there");
    assert.deepEqual(textsOf(copyOf(closed)), []);
    await until(() => Boolean(find(recorded)?.summary), "the minutes of the meeting in between");
    assert.deepEqual(textsOf(copyOf(recorded)), [1, 2, 3, 4].map(said));

    assert.equal(server.meetings().length, ids.length, "four of the five, and the new one");
    assert.deepEqual(find(closed)!.summary, minutes, "this computer keeps them");
    const isSecret = ({ body }: { body: Buffer }) => body.includes("Secret");
    assert.ok(!requests.some(isSecret), "its new name stays here, too");
  });

test("a guest's session is lost with its file, and the next account gets the meeting and its minutes", async (t) => {
  const { control, home, start, kept, meetings } = await killedComputer(t);
  const first = await start();
  const id = await first.ask("record", 3);
  await until(() => kept().some((meeting) => textsOf(meeting).length === 3), "the pieces");
  await first.kill();
  rmSync(join(home, "server-tokens.bin"));

  const second = await start();
  control.signInAs({ email: "sarah@quorvane.example", name: "Sarah Haddad" });
  await second.ask("signIn");
  await second.ask("regen", id);
  await until(() => Boolean(meetings()[0]?.summary), "the minutes");
  assert.equal(meetings()[0]!.error, "");
});

test("a guest who signs in before anybody has read who it is keeps the meeting", async (t) => {
  const { control, start, people, kept, meetings } = await killedComputer(t);
  const first = await start();
  await first.ask("record", 3, { isOver: true });
  await until(() => Boolean(meetings()[0]?.summary), "the minutes");
  await first.kill();
  control.trouble("GET /v1/me", { delayMs: 4000, times: 1 });
  const second = await start();
  assert.deepEqual(await second.ask("signIn"), { moved: 1 });
  const [sarah] = people();
  assert.deepEqual(
    kept().map(({ held }) => held.owner),
    [sarah!.user.id],
  );
  await until(() => meetings()[0]?.server?.user === sarah!.user.id, "the meeting's owner here");
});
