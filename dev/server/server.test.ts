import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { startServer } from "./start-server.ts";

test("a guest's meeting becomes minutes, and a restart forgets nothing", async (t) => {
  const folder = tempFolder(t);
  let server = await startServer({ folder });
  t.after(() => server.stop());
  let token = "";
  const ask = async (route: string, body?: unknown) => {
    const [method, path] = route.split(" ") as [string, string];
    const headers = { "content-type": "application/json", authorization: `Bearer ${token}` };
    const answer = await fetch(server.url + path, {
      method,
      headers,
      ...(body ? { body: JSON.stringify(body) } : {}),
    });
    return answer.json();
  };
  token = (await ask("POST /v1/auth/guest", { device: { id: "d1", name: "Mac", platform: "macos" } }))
    .accessToken;
  const id = randomUUID();
  const meeting = {
    id,
    title: "Website",
    startedAt: "2026-11-03T09:00:00.000Z",
    orgId: null,
    status: "recording",
  };
  await ask("POST /v1/meetings", meeting);
  const lines = [{ t: 1, text: "We decided to launch the new website on the first of March." }];
  await ask(`PUT /v1/meetings/${id}/segments/0`, { t0: 0, dur: 9, lines });
  const { status, rev } = await ask(`POST /v1/meetings/${id}/end`, { elapsed: 90, lastSeq: 0, lang: "en" });
  assert.equal(status, "summarizing");

  await server.stop();
  server = await startServer({ folder });
  const done = await ask(`GET /v1/meetings/${id}?wait=5&rev=${rev}`);
  assert.deepEqual([done.status, done.summary.decisions], ["done", [lines[0]!.text]]);
});
