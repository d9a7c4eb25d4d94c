import assert from "node:assert/strict";
import { test } from "node:test";
import { type Company, startServer } from "../../../dev/server/start-server.ts";
import { settle } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { type MeetingRecord, unsortedContext } from "../../record/index.ts";
import { meetingHtml } from "../../ui/index.ts";
import { controlsOf, wordsOf } from "../../ui/testing/controls.ts";
import { liveHtml } from "../../ui/views/live.ts";
import { aWindow } from "../testing/a-window.ts";

const POLICIES = ["yes", "ask", "no"] as const;
const ANSWERS = [undefined, true, false];
const companies = POLICIES.flatMap((cloudPolicy) =>
  ANSWERS.map((answer) => {
    const slug = `${cloudPolicy}-${answer ?? "unasked"}`;
    return { slug, name: slug, cloudPolicy, answer } satisfies Company & { answer: boolean | undefined };
  }),
);

/** What a meeting ends with, by the organisation that it belongs to. `ai`: the switch for the person's own. */
function expected(slug: string, ai: boolean | undefined): string {
  const company = companies.find((one) => one.slug === slug);
  if (!company) return slug === "personal" ? (ai === false ? "ai:set" : "minutes") : "file";
  const { cloudPolicy, answer } = company;
  if (cloudPolicy === "no") return "the company's policy";
  if (answer === false) return "generate:anyway";
  return answer || cloudPolicy === "yes" ? "minutes" : "consent";
}

test("whichever organisation a meeting falls to, it ends with minutes, a question to answer, or the true reason", async (t) => {
  const server = await startServer({ folder: tempFolder(t), companies });
  t.after(server.stop);
  const { act, state, store, signIn, client } = await aWindow(t, { server });
  await signIn();
  await act("onboarding:finish", {});
  const { organisations } = state().me!;
  for (const { slug, answer } of companies) if (answer !== undefined) store.setCloud(slug, answer);
  await client.bridge.idle();

  /** What the live page says of the latest recording without follow-ups. */
  let liveReason: unknown;
  /** Records a meeting that is filed under an organisation, or nowhere while that one is the account's default. */
  async function end(slug: string, isFiled: boolean): Promise<MeetingRecord> {
    const standard = organisations.find((org) => org.slug === (isFiled ? "personal" : slug));
    if (standard) await act("org:default", { orgId: standard.id });
    const context = { ...unsortedContext(), org: slug, state: "filed", resolvedBy: "user" } as const;
    const meeting = store.start({ lang: "en", context: isFiled ? context : unsortedContext() });
    await act("nav", { view: "live" });
    liveReason = state().live?.offReason;
    for (let i = 0; i < 3; i++) store.segment(i, sound(1), i, i === 2, i + 1);
    store.tick(3);
    await until(() => meeting.status === "done", "the end");
    return meeting;
  }

  async function outcome({ id }: MeetingRecord): Promise<string> {
    await act("nav", { view: "meeting", id });
    const page = meetingHtml(state(), { lang: "en" });
    if (state().meeting?.summary) return "minutes";
    const asked = controlsOf(page).find(({ action }) =>
      ["ai:set", "consent", "file", "generate:anyway"].includes(action),
    );
    return (
      asked?.action ??
      (/Company policy does not allow it/.test(wordsOf(page)) ? "the company's policy" : "nothing")
    );
  }

  /** The answers that a meeting's page offers. */
  async function answersOn({ id }: MeetingRecord, action: "consent" | "ai:set") {
    await act("nav", { view: "meeting", id });
    const buttons = controlsOf(meetingHtml(state(), { lang: "en" }));
    return buttons.filter((button) => button.action === action).map(({ payload }) => payload as never);
  }

  const wrong: string[] = [];
  for (const ai of ANSWERS) {
    if (ai !== undefined) await act("ai:set", { allow: ai });
    // Before a default is chosen, a meeting can be anybody's.
    const nobodys = ai === undefined ? ["none"] : [];
    for (const slug of [...nobodys, "personal", ...companies.map((company) => company.slug)])
      for (const isFiled of slug === "none" ? [false] : [false, true]) {
        const meeting = await end(slug, isFiled);
        const got = await outcome(meeting);
        const mix = `${slug}, ${isFiled ? "filed" : "by default"}, AI ${ai}`;
        if (got !== expected(slug, ai)) wrong.push(`${mix}: ${got}, not ${expected(slug, ai)}`);
      }
  }
  assert.deepEqual(wrong, []);

  const elsewhere = await end("yes-false", true);
  const own = await end("personal", false);
  await act("ai:set", (await answersOn(own, "ai:set"))[0]!);
  await until(() => own.summary !== null, "the minutes that waited for the switch");

  const asked = await end("ask-unasked", false);
  client.recordingReady(asked.id);
  assert.equal(asked.speakers, undefined, "nothing is on its way that could tell them apart");
  const [no, yes] = await answersOn(asked, "consent");
  await act("consent", no!);
  assert.deepEqual([liveReason, await outcome(asked)], ["consent", "generate:anyway"]);
  await act("consent", yes!);
  await until(() => asked.summary !== null, "the minutes that waited for the answer");
  assert.equal(elsewhere.pending, "local");
});

test("a 'No' outlives an older state of the account that arrives after it", async (t) => {
  const { act, state, server, signIn, client } = await aWindow(t);
  await signIn();
  await act("onboarding:finish", {});
  const own = () => client.getMe()!.organisations.find(({ kind }) => kind === "personal")!;
  server.control.trouble("PATCH /v1/me", { lateMs: 300, times: 1 });
  const slow = act("profile:save", { interests: ["design"] });
  while (!(await client.api.getMe()).user.interests?.length) await settle();
  await act("ai:set", { allow: false });
  await client.bridge.idle();
  await slow;
  assert.deepEqual([own().consent, state().me?.user.interests], [false, ["design"]]);
});

test("beside a company that sends nothing, a running meeting can be filed, and has its follow-ups from then on", async (t) => {
  const quorvan = { slug: "quorvan", name: "Quorvan", cloudPolicy: "no" } as const;
  const server = await startServer({ folder: tempFolder(t), companies: [quorvan] });
  t.after(server.stop);
  const { act, state, store, signIn } = await aWindow(t, { server });
  await signIn();
  await act("onboarding:finish", {});
  const say = (piece: number) => store.segment(piece, sound(3), piece * 3, false, piece * 3 + 3);
  const own = state().me!.organisations.find(({ kind }) => kind === "personal")!;
  await act("org:default", { orgId: own.id });
  store.setCloud("quorvan", false);
  const meeting = store.start({ lang: "en", context: unsortedContext() });
  say(0);
  await act("nav", { view: "live" });
  assert.deepEqual([state().live?.off, state().live?.offReason], [true, "unsorted"]);

  const buttons = controlsOf(liveHtml(state(), { lang: "en" })).filter(({ action }) => action === "file");
  assert.equal(buttons.length, 2);
  await act(
    "file",
    buttons.find(({ payload }) => (payload as { orgId: string }).orgId === own.id)!.payload as never,
  );
  assert.deepEqual([state().live?.off, state().live?.offReason], [false, null]);
  say(1);
  await until(() => meeting.server?.acked?.length === 2, "all that was said on the server");
  await act("file", { id: meeting.id, org: "quorvan" });
  assert.deepEqual([state().live?.off, state().live?.offReason], [true, "local"]);
});
