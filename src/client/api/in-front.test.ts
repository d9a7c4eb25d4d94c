import assert from "node:assert/strict";
import { test } from "node:test";
import { emptyAnswer, loginPage, pointingTo } from "../../../dev/server/testing/in-front.ts";
import { scriptedServer } from "../testing/scripted-server.ts";
import { testApi } from "../testing/test-api.ts";
import type { Api } from "./api.ts";
import type { createEndpoints } from "./endpoints.ts";

type Calls<Name extends string> = Record<Name, (api: Api) => Promise<unknown>>;

const bytes = new Uint8Array(2);
const share = { email: "omar@acme.example" };
const recording = { contentType: "audio/mp4" as const, bytes: 2, seconds: 1, offsetSeconds: 0, sha256: "" };

/** The server's yes is all that these ask for, or it may have nothing to add. */
const yes = {
  revokeDevice: (a) => a.revokeDevice("d"),
  forgetShareRecipient: (a) => a.forgetShareRecipient("o", "r"),
  updateMeeting: (a) => a.updateMeeting("m", { title: "Plan" }),
  deleteMeeting: (a) => a.deleteMeeting("m"),
  putSegments: (a) => a.putSegments("m", { segments: [] }),
  putFeedback: (a) => a.putFeedback("m", "i", { verdict: "up" }),
  deleteFeedback: (a) => a.deleteFeedback("m", "i"),
  setAsked: (a) => a.setAsked("m", "i", true),
  setFollowupExpanded: (a) => a.setFollowupExpanded("m", "i", true),
  answerLink: (a) => a.answerLink("m", "none", "related"),
  answerCard: (a) => a.answerCard("m", "c", { action: "done" }),
  resolveAction: (a) => a.resolveAction("m", "x", "confirm"),
  setTodo: (a) => a.setTodo("m", 0, true),
  deleteShare: (a) => a.deleteShare("m", "s"),
  claimShare: (a) => a.claimShare("t"),
  fileSharedMeeting: (a) => a.fileSharedMeeting("m", "o"),
  unfileSharedMeeting: (a) => a.unfileSharedMeeting("m"),
  commitmentFired: (a) => a.commitmentFired("c", { deviceId: "d", at: "", sounding: true }),
} satisfies Partial<Calls<keyof Api>>;

const content: Calls<
  Exclude<keyof ReturnType<typeof createEndpoints>, keyof typeof yes> | "guest" | "exchange" | "deleteAccount"
> = {
  getConfig: (a) => a.getConfig(),
  getMe: (a) => a.getMe(),
  updateMe: (a) => a.updateMe({}),
  listDevices: (a) => a.listDevices(),
  getSettings: (a) => a.getSettings(),
  patchSettings: (a) => a.patchSettings({}),
  getWriting: (a) => a.getWriting(),
  putWriting: (a) => a.putWriting({ tone: "" }),
  rewrite: (a) => a.rewrite({ text: "hello" }),
  onboardingCopy: (a) => a.onboardingCopy({ step: "silence" }),
  postDiagnostics: (a) => a.postDiagnostics({ client: {}, events: [] }),
  getHome: (a) => a.getHome(),
  setConsent: (a) => a.setConsent("o", true),
  setOrgSharing: (a) => a.setOrgSharing("o", true),
  listMeetings: (a) => a.listMeetings(),
  changedMeetings: (a) => a.changedMeetings({}),
  searchMeetings: (a) => a.searchMeetings({ query: "plan" }),
  createMeeting: (a) => a.createMeeting({ id: "m" } as never),
  importMeeting: (a) => a.importMeeting("m", {} as never),
  getMeeting: (a) => a.getMeeting("m"),
  putSegment: (a) => a.putSegment("m", 0, {} as never),
  putSegmentAudio: (a) => a.putSegmentAudio("m", 0, {}, bytes),
  getLive: (a) => a.getLive("m"),
  endMeeting: (a) => a.endMeeting("m", { elapsed: 1, lastSeq: 0, lang: "en" }),
  regenerateMinutes: (a) => a.regenerateMinutes("m"),
  weaveMeeting: (a) => a.weaveMeeting("m"),
  draftRecap: (a) => a.draftRecap("m"),
  putSpeakerName: (a) => a.putSpeakerName("m", "A", "Sara"),
  getRecordingUpload: (a) => a.getRecordingUpload("m"),
  startRecordingUpload: (a) => a.startRecordingUpload("m", recording),
  putRecordingChunk: (a) => a.putRecordingChunk("m", 0, bytes),
  unlinkDecision: (a) => a.unlinkDecision("m", { priorMeetingId: "n" }),
  listShares: (a) => a.listShares("m"),
  createShare: (a) => a.createShare("m", share),
  shareSuggestions: (a) => a.shareSuggestions("m"),
  listCommitments: (a) => a.listCommitments(),
  createCommitment: (a) => a.createCommitment({ text: "Call", opId: "o" }),
  patchCommitment: (a) => a.patchCommitment("c", { op: "done", opId: "o" }),
  confirmCommitments: (a) => a.confirmCommitments(["c"], "o"),
  commitmentDraft: (a) => a.commitmentDraft("c"),
  guest: (a) => a.guest(),
  exchange: (a) => a.exchange({ code: "c" }),
  deleteAccount: (a) => a.deleteAccount("none"),
};

test("what answers in the server's place is never taken for its yes, and sends nothing elsewhere", async (t) => {
  const elsewhere = await scriptedServer(t, () => ({ items: [], deleted: true, ok: true }));
  const { api, tokens, signOuts } = await testApi(t, (_, response) => answer(response));
  let answer = loginPage;
  const done = async (calls: object) => {
    const names: string[] = [];
    for (const [name, call] of Object.entries(calls) as [string, (api: Api) => Promise<unknown>][])
      await call(api).then(
        () => names.push(name),
        ({ status }: { status: number }) => assert.ok(status === 0 || status === 200, name),
      );
    return names;
  };
  for (const inFront of [loginPage, pointingTo(`${elsewhere.url}/v1/all`)]) {
    answer = inFront;
    assert.deepEqual(await done({ ...yes, ...content }), []);
  }
  answer = emptyAnswer;
  assert.deepEqual(await done(content), []);
  answer = (response) => void response.end("{}");
  assert.deepEqual(await done({ deleteAccount: content.deleteAccount }), []);
  assert.deepEqual([elsewhere.seen, signOuts, tokens.get()?.accessToken], [[], [], "a1"]);
});
