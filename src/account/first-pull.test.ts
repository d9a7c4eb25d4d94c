import assert from "node:assert/strict";
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { computer } from "../../dev/server/testing/computer.ts";
import { until } from "../base/testing/until.ts";
import { toImport } from "../client/records/to-server.ts";
import type { MeetingRecord } from "../record/index.ts";
import { aMeeting, aSummary } from "../record/testing/a-meeting.ts";
import { killedComputer } from "./testing/killed-computer.ts";

test("a first pull of 250 meetings brings each once while the event stream opens", async (t) => {
  const server = await killedComputer(t);
  const { start, ids, meetings } = server;
  const phone = computer(server, {
    device: { id: randomUUID(), name: "Kavo on the phone", platform: "ios" as "macos" },
  });
  const { me } = await phone.signIn("sarah@quorvane.example");
  const minutes = aSummary({ title: "Budget", summary: "We agreed.", decisions: ["March"] });
  const wanted = Array.from({ length: 250 }, (_, i) => `m-${i}`);
  await Promise.all(
    wanted.map((id, i) => {
      const meeting = aMeeting({ id, startedAt: 1e12 + i * 1e5, summary: minutes });
      return phone.api.importMeeting(
        randomUUID(),
        toImport(meeting, () => undefined, me),
      );
    }),
  );

  const first = await start();
  await first.ask("signIn");
  await first.ask("follow");
  await until(() => ids().length > 60, "the first meetings");
  await first.kill();
  const second = await start();
  await second.ask("follow");
  // However slow the computer is, one comes after the other.
  for (let n = ids().length; n < wanted.length; n++) await until(() => ids().length > n, `meeting ${n + 1}`);
  const isWhole = ({ exportDir }: MeetingRecord) => existsSync(join(exportDir ?? "", "Minutes.md"));
  await until(() => meetings().filter(isWhole).length === wanted.length, "the files for people");
  assert.deepEqual(ids().sort(), wanted.sort());
});
