import assert from "node:assert/strict";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { SAID, testSpeech, VOICE } from "../speech/for-tests.ts";
import { startServer } from "./start-server.ts";
import { computer, newMeeting } from "./testing/computer.ts";

test("a piece that comes as sound is read by the real speech server", async (t) => {
  const { server: bin, modelEn: model, vad } = await testSpeech();
  const server = await startServer({ folder: tempFolder(t), speech: { bin, model, vad } });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const { id } = await api.createMeeting(newMeeting());
  const ack = await api.putSegmentAudio(id, 4, { langHint: "en", t0: 30 }, VOICE, { timeoutMs: 60_000 });
  assert.equal(ack.applied, true);
  assert.deepEqual(ack.segment, { lang: "en", lines: [{ t: 30, text: SAID.en }] });
});

test("without a speech server the client is told so", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  assert.equal((await api.getConfig()).serverTranscription?.available, false);
  const { id } = await api.createMeeting(newMeeting());
  await assert.rejects(api.putSegmentAudio(id, 0, {}, new Uint8Array(32_000)), { status: 501 });
});
