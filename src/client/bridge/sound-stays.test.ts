import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { until } from "../../base/testing/until.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { scriptedServer } from "../testing/scripted-server.ts";
import { aComputer, aServer, said } from "./testing/a-computer.ts";

async function hearing(t: TestContext) {
  const speech = await scriptedServer(t, () => ({
    language: "english",
    segments: [{ start: 0, text: said(1) }],
  }));
  const server = await aServer(t, { speech: speech.url });
  const mac = aComputer(t, server, { isDeaf: true });
  await mac.signIn("sarah@acme.example");
  const meeting = mac.store.start();
  await until(() => Boolean(meeting.server?.id), "the meeting on the server");
  return { server, mac, meeting };
}

test("after a no from another device, neither the sound nor the text of a piece follows the refused one", async (t) => {
  const { server, mac, meeting } = await hearing(t);
  await mac.during(mac.record(2));
  assert.equal(server.requests.filter(({ route }) => /segments/.test(route)).length, 2);
  await mac.api.setConsent(mac.account.me!.organisations[0]!.id, false);
  const from = server.requests.length;
  for (let i = 0; i < 4; i++) {
    await mac.during(mac.record(1));
    await mac.clock.advance(3000);
  }
  const late = server.requests.slice(from).filter(({ route }) => /segments/.test(route));
  assert.deepEqual([late.length, mac.store.gate(meeting)], [1, "local"]);
});

test("a piece of sound whose first try failed doesn't go again after a no, nor do the pieces that wait for their turn", async (t) => {
  const { server, mac } = await hearing(t);
  const route = "PUT /v1/meetings/:id/segments/:seq/audio";
  const pieces = () => server.requests.filter((one) => /\/audio$/.test(one.route)).length;
  server.control.trouble(route, { status: 503 });
  for (let i = 0; i < 6; i++) mac.store.segment(i, sound(3), i * 3, false, i * 3 + 3);
  await until(() => pieces() >= 2, "the first tries");
  mac.store.setCloud("personal", false);
  const before = pieces();
  for (let i = 0; i < 50; i++) {
    await mac.clock.advance(1000);
    await new Promise((next) => setTimeout(next, 2));
  }
  assert.equal(pieces(), before);
});
