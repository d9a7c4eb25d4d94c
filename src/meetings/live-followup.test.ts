import assert from "node:assert/strict";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { seconds } from "../base/testing/moved-clock.ts";
import { blankCard, type MeetingRecord } from "../record/index.ts";
import type { FollowupMaker } from "./followup-maker.ts";
import { fuFailure } from "./live-followup.ts";
import { testStore } from "./testing/test-store.ts";

/** A recording with live minutes, and a maker of cards whose next answer the test gives. */
function recording(
  t: { after(run: () => void): void },
  answer: (pass: Parameters<FollowupMaker>[0]) => unknown = () => {},
) {
  const passes: number[] = [];
  const makeFollowup: FollowupMaker = async (pass) => {
    passes.push(pass.meeting.words);
    await answer(pass);
    const card = { ...blankCard(), ask: [{ q: "Who owns the launch?", why: "nobody does", at: "00:03" }] };
    return { settle: () => ({ card, question: null }), counts: {} };
  };
  const made = testStore(t, { makeFollowup });
  const base = join(made.home, "export");
  made.store.exportRoot = () => base;
  const meeting = made.store.start();
  const said = async (words: number) => {
    meeting.words = words;
    await made.store.maybeFollowup(meeting);
  };
  const live = () => readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8");
  return { ...made, base, meeting, passes, said, live };
}

test("a live pass comes after enough talk and enough time, and its card is in the live minutes", async (t) => {
  const { clock, said, passes, live, meeting, store } = recording(t);
  await said(59);
  await said(60);
  await clock.advance(seconds(50));
  await said(95);
  await said(100);
  await clock.advance(seconds(44));
  await said(200);
  await clock.advance(seconds(1));
  await said(201);
  assert.deepEqual(passes, [60, 100, 201]);
  assert.match(live(), /Who owns the launch\?/);
  store.persist(meeting);
  assert.equal(meeting.followup?.final, true);
});

test("a failed pass says why on the card and waits", async (t) => {
  let fails = true;
  const { clock, said, passes, live, meeting } = recording(t, () => {
    if (fails) throw new Error("HTTP 402: balance is 0");
  });
  await said(60);
  assert.match(live(), /out of credit/);
  fails = false;
  await clock.advance(seconds(299));
  await said(100);
  await clock.advance(seconds(1));
  await said(101);
  assert.deepEqual([passes, meeting.followup?.failNote], [[60, 101], undefined]);

  const codes = {
    "Insufficient Balance": "billing",
    "error 1402": "other",
    invalid_api_key: "auth",
    "403 Forbidden": "auth",
    "summary timed out": "network",
    "fetch failed": "network",
  };
  for (const [message, code] of Object.entries(codes)) assert.equal(fuFailure(message).code, code, message);
});

test("a result that comes after End, after a refusal or after a discard is dropped", async (t) => {
  const late: [string, (store: ReturnType<typeof testStore>["store"], meeting: MeetingRecord) => void][] = [
    ["End", (store) => store.stopping()],
    ["a refusal", (store) => store.setCloud("personal", false)],
    ["a discard", (store) => store.discard()],
  ];
  for (const [name, happen] of late) {
    let isStillWanted: boolean | undefined;
    const { store, meeting, said } = recording(t, ({ isWanted }) => {
      happen(store, meeting);
      isStillWanted = isWanted();
    });
    await said(60);
    assert.equal(isStillWanted, false, `${name}: the model is asked no more`);
    assert.deepEqual([meeting.followup?.at, meeting.followup?.failNote], [undefined, undefined], name);
  }
});

test("without consent there is no pass, the card says so, and it changes with the owner's answer", async (t) => {
  const { store, said, passes, live } = recording(t);
  store.setCloud("orrin", false);
  await said(100);
  assert.match(live(), /are off/);
  store.setCloud("orrin", true);
  await said(101);
  assert.deepEqual(passes, [101]);
  assert.doesNotMatch(live(), /are off/);
});

test("the live folder goes with a discarded recording, unless the owner put something there", (t) => {
  const first = recording(t);
  first.store.discard();
  assert.equal(existsSync(first.meeting.exportDir!), false);
  assert.deepEqual(existsSync(dirname(first.meeting.exportDir!)), false);

  const second = recording(t);
  writeFileSync(join(second.meeting.exportDir!, "Notes.md"), "mine");
  second.store.discard();
  assert.deepEqual(readdirSync(second.meeting.exportDir!).sort(), ["Minutes.md", "Notes.md"]);
});

test("the owner's answer about an earlier meeting frees or drops what rests on it", async (t) => {
  const { store, meeting } = recording(t);
  const ref = (id: string) => ({ id, title: id, date: "2026-10-01" });
  const item = (id: string, score: number) => ({ q: `about ${id}`, ref: ref(id), score });
  const offered = (...ids: string[]) => ({ at: 1, choices: ids.map(ref) });
  const ask = () => {
    meeting.memoryLinks = {};
    meeting.linkAsk = { asks: [offered("a", "b")] };
    meeting.followup = {
      ...blankCard(),
      ask: [item("c", 0.8), { q: "plain", score: 0.7 }],
      held: [
        { kind: "ask", item: item("a", 0.9) },
        { kind: "ask", item: item("b", 0.6) },
      ],
    };
  };
  const cases: [string, string, boolean, string, string, boolean][] = [
    // source, relation → accepted, shown, held, question closed
    ["a", "agenda", true, "about a (planned), about c, plain", "about b", false],
    ["c", "not_related", true, "plain", "about a, about b", false],
    ["none", "not_related", true, "about c, plain", "", true],
    ["none", "related", false, "about c, plain", "about a, about b", false],
    ["never offered", "related", false, "about c, plain", "about a, about b", false],
    ["a", "friend", false, "about c, plain", "about a, about b", false],
  ];
  for (const [source, relation, accepted, shown, held, closed] of cases) {
    ask();
    const answer = store.answerLink(meeting.id, source, relation as "related");
    const card = meeting.followup!;
    assert.deepEqual(
      [
        answer,
        card.ask.map(({ q, planned }) => (planned ? `${q} (planned)` : q)).join(", "),
        card.held!.map((entry) => entry.item.q).join(", "),
        Boolean(meeting.linkAsk!.asks[0]!.done),
      ],
      [accepted, shown, held, closed],
      `${source} ${relation}`,
    );
  }
  assert.equal(store.answerLink("unknown", "a", "related"), false);
});
