import assert from "node:assert/strict";
import { join } from "node:path";
import { test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { computer } from "../../../dev/server/testing/computer.ts";
import { systemClock } from "../../base/clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { createOnTime } from "./ontime.ts";

test("tasks of an offline day reach the server in order and once each, although answers get lost", async (t) => {
  const folder = tempFolder(t);
  const done: string[] = [];
  const server = await startServer({
    folder: join(folder, "server"),
    log: ({ method, path, status }) => {
      if (path.startsWith("/v1/commitments") && method !== "GET") done.push(`${method} ${status}`);
    },
  });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const start = () => {
    const file = join(folder, "server-ontime.json");
    const store = createOnTime({ api, file, clock: systemClock, log: () => {}, diag: () => {} });
    t.after(store.stop);
    return store;
  };

  const backOnline = server.control.trouble("*", { cut: "before" });
  const morning = start();
  const bank = morning.add({ text: "Call the bank" });
  morning.act(bank.id, "done");
  morning.add({ text: "Write the report", remindAt: "2026-11-04T09:00:00.000Z" });
  assert.equal(await morning.flush(), false);
  morning.stop();
  backOnline();

  done.length = 0;
  server.control.trouble("*", { cut: "after", every: 2 });
  const evening = start();
  let rounds = 1;
  while (!(await evening.flush())) rounds++;
  assert.deepEqual(done, ["POST 200", "PATCH 0", "PATCH 200", "POST 0", "POST 200"]);
  assert.equal(rounds, 3);
  const { items } = await api.listCommitments().catch(() => api.listCommitments());
  assert.deepEqual(
    items.map(({ text, status }) => [text, status]),
    [
      ["Call the bank", "done"],
      ["Write the report", "scheduled"],
    ],
  );
  assert.deepEqual(
    evening.list().map(({ id }) => id),
    items.map(({ id }) => id),
  );
});
