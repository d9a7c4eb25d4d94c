import assert from "node:assert/strict";
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { answerTo } from "../../dev/language-model/answer.ts";
import { seconds } from "../base/testing/moved-clock.ts";
import { until } from "../base/testing/until.ts";
import type { FollowupMaker } from "../meetings/index.ts";
import { pipeline, sound, testStore } from "../meetings/testing/test-store.ts";
import { aMeeting } from "../record/testing/a-meeting.ts";
import { followUpCard } from "../shell/page/follow-up.ts";
import { pass } from "./live-cards.ts";
import { anEarlierMeeting } from "./testing/an-earlier-meeting.ts";

/** A meeting that records, with one earlier meeting and the small language model; each text takes 45 seconds. */
function recording(t: { after(run: () => void): void }, decided: string) {
  const texts: string[] = [];
  const prompts: string[] = [];
  let failure: Error | null = null;
  const makeFollowup: FollowupMaker = async ({ history, budgetMs, ...given }) => {
    const made = await pass({ ...given, earlier: history.earlier, ms: budgetMs, now: () => clock.now() });
    return made && { settle: () => ({ card: made.card, question: null }), counts: made.counts };
  };
  const { store, clock, home } = testStore(t, {
    makeFollowup,
    createLive: () => pipeline(() => texts.at(-1)!),
    summarizer: async (system, prompt) => {
      prompts.push(prompt);
      if (failure) throw failure;
      return answerTo(system, prompt);
    },
  });
  store.exportRoot = () => join(home, "export");
  mkdirSync(store.dir("rollout"), { recursive: true });
  store.save(aMeeting({ id: "rollout", title: "Rollout" }));
  const meeting = store.start();
  const earlier = anEarlierMeeting({ date: "2026-10-27", decisions: [decided] });
  store.history = () => ({ earlier: [earlier], ranked: [], info: new Map() });

  return {
    prompts,
    meeting,
    fail: (error: Error | null) => {
      failure = error;
    },
    async say(text: string) {
      const i = texts.push(text) - 1;
      await clock.advance(seconds(45));
      store.segment(i, sound(45), i * 45, false, (i + 1) * 45);
      await until(() => store.lq.size() === 0 && !store.fuBusy, "the end of the live pass");
    },
    page: () => followUpCard(meeting, false).replace(/<[^>]*>/g, " "),
    minutes: () => readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8"),
  };
}

const talk = (words: number, word = "hello") => Array(words).fill(word).join(" ");

test("what an earlier meeting decided otherwise stands on the card while people still talk", async (t) => {
  const cases = [
    {
      decided: "Open 40 branches in spring",
      said: "So we open fifty branches in spring",
      evidence:
        "Said now: “So we open fifty branches in spring” · Previous record (2026-10-27): “Open 40 branches in spring”",
    },
    {
      decided: "فتح 40 فرع في الربيع",
      said: "بنفتح خمسين فرع في الربيع",
      evidence: "قيل الآن: «بنفتح خمسين فرع في الربيع» · المحضر السابق (2026-10-27): «فتح 40 فرع في الربيع»",
    },
  ];
  for (const { decided, said, evidence } of cases) {
    const { say, page, minutes, meeting } = recording(t, decided);
    await say(talk(60));
    await say(talk(35));
    await say(said);
    assert.equal(meeting.followup?.check.length, 0, "nothing was said after it yet");
    await say(talk(40));
    assert.equal(meeting.followup?.check.length, 1);
    for (const text of [page(), minutes()]) {
      assert.ok(text.includes(evidence), text);
      assert.match(text, /89%/);
    }
  }
});

test("while the model can't be reached the card stays, and the same lines are sent again", async (t) => {
  const { say, page, minutes, prompts, fail, meeting } = recording(t, "Open 40 branches in spring");
  await say(`So we open fifty branches in spring ${talk(60)}`);
  await say(talk(60));
  assert.equal(meeting.followup?.check.length, 1);

  fail(new Error("summary timed out"));
  await say(talk(40));
  const note = "Follow-ups are paused: the model could not be reached. Trying again shortly.";
  for (const text of [page(), minutes()]) assert.ok(text.includes(note) && text.includes("89%"), text);
  const newIn = (prompt: string) => /^NEW from (\S+)$/m.exec(prompt)?.[1];
  const missed = newIn(prompts.at(-1)!);

  fail(null);
  await say(talk(40));
  await say(talk(1));
  assert.equal(newIn(prompts.findLast((prompt) => newIn(prompt))!), missed);
  assert.doesNotMatch(page(), /paused/);
  assert.equal(meeting.followup?.check.length, 1);
});
