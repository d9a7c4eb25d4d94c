import assert from "node:assert/strict";
import { test } from "node:test";
import { testApi } from "../testing/test-api.ts";
import type { Api } from "./api.ts";

test("an odd answer is no account", async (t) => {
  const user = { id: "u", kind: "account" };
  const odd = [
    {},
    { organisations: [null] },
    { user },
    { user, organisations: [null] },
    { user: {}, organisations: [] },
  ];
  for (const answer of odd) {
    const { api } = await testApi(t, () => answer);
    await assert.rejects(api.getMe(), { code: "network" }, JSON.stringify(answer));
    assert.equal(await api.updateMe({}), undefined);
  }
});

test("an organisation without a short key keeps nobody out: it goes by its id", async (t) => {
  const organisations = [{ id: "o1", slug: "acme" }, { id: "o2" }, { id: "o3", slug: null }];
  const { api } = await testApi(t, () => ({ user: { id: "u", kind: "account" }, organisations }));
  const { organisations: known } = await api.getMe();
  assert.deepEqual(
    known.map(({ slug }) => slug),
    ["acme", "o2", "o3"],
  );
});

test("an older server counts a guest's free meetings beside the user", async (t) => {
  let answer: object = {};
  const { api } = await testApi(t, () => ({ organisations: [], ...answer }));
  for (const [given, left] of [
    [{ user: { id: "g", guestMeetingsLeft: 1 } }, 1],
    [{ user: { id: "g" }, guestMeetingsLeft: 1 }, 1],
    [{ user: { id: "g", guestMeetingsLeft: null }, guestMeetingsLeft: 1 }, null],
    [{ user: { id: "g", guestMeetingsLeft: -2 } }, 0],
  ] as const) {
    answer = given;
    assert.equal((await api.getMe()).user.guestMeetingsLeft, left, JSON.stringify(given));
  }
});

test("calls are shaped as the server expects them", async (t) => {
  const { api, server } = await testApi(t, () => ({ items: [] }));
  const bytes = new Uint8Array([1, 2]);
  const ids = Array.from({ length: 150 }, (_, i) => `c${i}`);
  const cases: [ask: (api: Api) => Promise<unknown>, route: string, sent: object | undefined][] = [
    [(a) => a.putSpeakerName("m", "A", "  "), "PUT /v1/meetings/m/speakers/A", { name: null }],
    [
      (a) => a.answerCard("m", "c", { action: "yes", undo: false, key: "k".repeat(15) }),
      "POST /v1/meetings/m/cards/c/answer",
      { action: "yes" },
    ],
    [
      (a) => a.answerCard("m", "c", { action: "yes", undo: true, key: "k".repeat(16) }),
      "POST /v1/meetings/m/cards/c/answer",
      { action: "yes", undo: true, key: "k".repeat(16) },
    ],
    [(a) => a.listMeetings({ forMe: false, facets: [], shared: "all" as "me" }), "GET /v1/meetings", {}],
    [
      (a) => a.listMeetings({ forMe: true, facets: ["months", "people"], shared: "me", cursor: null }),
      "GET /v1/meetings",
      { forMe: "true", facets: "months,people", shared: "me" },
    ],
    [(a) => a.putRecordingChunk("m", -3, bytes), "PUT /v1/meetings/m/recording", { offset: "0" }],
    [(a) => a.putRecordingChunk("m", 12.7, bytes), "PUT /v1/meetings/m/recording", { offset: "12" }],
    [
      (a) => a.putSegmentAudio("m", 4, { lang: "ar", dur: 1.23456 }, bytes),
      "PUT /v1/meetings/m/segments/4/audio",
      { lang: "ar", t0: "0", dur: "1.235" },
    ],
    [
      (a) => a.confirmCommitments(ids, "op"),
      "POST /v1/commitments/confirm",
      { ids: ids.slice(0, 100), opId: "op" },
    ],
    [(a) => a.deleteMeeting("m", "mine" as "discard"), "DELETE /v1/meetings/m", {}],
    [(a) => a.deleteMeeting("m", "discard"), "DELETE /v1/meetings/m", { reason: "discard" }],
    [
      (a) => a.onboardingCopy({ step: "silence", lang: "fr" }),
      "GET /v1/onboarding/copy",
      { step: "silence", lang: "en", platform: "desktop" },
    ],
    [(a) => a.setConsent("o", true, "tray" as "settings"), "PUT /v1/orgs/o/consent", { allow: true }],
    [(a) => a.shareSuggestions("m", ""), "POST /v1/meetings/m/share-suggestions", {}],
    [(a) => a.claimShare("t".repeat(201)), "POST /v1/shares/claim", { token: "t".repeat(200) }],
    [
      (a) => a.listCommitments({ status: ["proposed", "done"], since: 4 }),
      "GET /v1/commitments",
      { status: "proposed,done", since: "4" },
    ],
  ];
  for (const [ask, route, sent] of cases) {
    await ask(api);
    const seen = server.seen.at(-1)!;
    const isJson = seen.headers["content-type"] === "application/json";
    assert.deepEqual([seen.route, isJson ? seen.body : seen.query], [route, sent]);
  }
});

test("a piece's sound arrives as it is, under its own type", async (t) => {
  const { api, server } = await testApi(t, () => ({ segment: { lines: [] } }));
  await api.putSegmentAudio("m", 4, {}, new Uint8Array([1, 0, 255, 127]));
  const { headers, body } = server.seen[0]!;
  assert.equal(headers["content-type"], "audio/L16;rate=16000");
  assert.deepEqual(body, Buffer.from([1, 0, 255, 127]));
});
