import assert from "node:assert/strict";
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { answerTo } from "../../../dev/language-model/answer.ts";
import { seconds } from "../../base/testing/moved-clock.ts";
import { wordCount } from "../../record/index.ts";
import { aPiece } from "../../record/testing/a-meeting.ts";
import { followUpCard } from "../../shell/page/follow-up.ts";
import { filed, minutes, rememberingStore } from "../testing/remembering-store.ts";

/** A meeting that records, an earlier one that the owner has linked, and the small language model. */
function recording(t: { after(run: () => void): void }, decided: string) {
  let failure: Error | null = null;
  const reply = async (system: string, prompt: string) => {
    if (failure) throw failure;
    return answerTo(system, prompt);
  };
  const { store, clock, home, earlier, asked } = rememberingStore(t, reply, "h5");
  store.exportRoot = () => join(home, "export");
  const { id } = earlier("rollout", 7, { title: "Rollout", summary: minutes({ decisions: [decided] }) });
  const meeting = store.start({ context: filed("orrin") });
  meeting.memoryLinks = { [id]: { relation: "related", by: "owner", at: 1, v: 1 } };

  return {
    store,
    earlier,
    asked,
    meeting,
    fail: (error: Error | null) => {
      failure = error;
    },
    /** Each text takes 45 seconds. */
    async say(text: string) {
      await clock.advance(seconds(45));
      const i = meeting.segments.length;
      meeting.segments.push(aPiece({ i, lines: [{ t: i * 45, text }] }));
      meeting.words = wordCount(meeting);
      await store.maybeFollowup(meeting);
    },
    page: () => followUpCard(meeting, false).replace(/<[^>]*>/g, " "),
    minutes: () => readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8"),
  };
}

const talk = (words: number) => Array(words).fill("hello").join(" ");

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
  const { say, page, minutes, asked, fail, meeting } = recording(t, "Open 40 branches in spring");
  await say(`So we open fifty branches in spring ${talk(60)}`);
  await say(talk(60));
  assert.equal(meeting.followup?.check.length, 1);

  fail(new Error("summary timed out"));
  await say(talk(40));
  const note = "Follow-ups are paused: the model could not be reached. Trying again shortly.";
  for (const text of [page(), minutes()]) assert.ok(text.includes(note) && text.includes("89%"), text);
  const newLines = () => asked.flatMap(({ prompt }) => /^NEW from (\S+)$/m.exec(prompt)?.[1] ?? []).at(-1);
  const missed = newLines();

  fail(null);
  await say(talk(40));
  await say(talk(1));
  assert.equal(newLines(), missed);
  assert.doesNotMatch(page(), /paused/);
  assert.equal(meeting.followup?.check.length, 1);
});

test("deleting a meeting leaves alone the finished ones that don't name it", async (t) => {
  const { say, store, earlier, meeting } = recording(t, "Open 40 branches in spring");
  earlier("offered", 2);
  await say(talk(60));
  meeting.summary = minutes();
  meeting.status = "done";
  await store.followupPass(meeting, { final: true });
  store.persist(meeting);
  const written: string[] = [];
  store.on("update", ({ id }) => written.push(id));
  await store.remove("offered", async (folder) => rmSync(folder, { recursive: true }));
  assert.deepEqual(written, []);
});
