import assert from "node:assert/strict";
import { test } from "node:test";
import { OB_WORDS } from "../../words/onboarding.ts";
import { aWindow } from "../testing/a-window.ts";

test("the onboarding speaks the server's words, keeps the answers and ends whatever the server says", async (t) => {
  const { act, state, states, server, client, controller } = await aWindow(t);
  assert.equal(state().view, "onboarding");
  assert.equal(state().onboarding?.organisations[0]?.rule, "Sending is allowed");

  await act("onboarding:copy", { step: "interests", lang: "ar" });
  const words = () => state().onboarding!.copies;
  assert.equal(words()["interests|ar"]?.copy?.question, OB_WORDS.interests.ar.question);
  assert.ok(states.some(({ onboarding }) => onboarding?.copies["interests|ar"]?.status === "streaming"));
  server.control.trouble("GET /v1/onboarding/copy", { status: 503, times: 1 });
  await act("onboarding:copy", { step: "intro1", lang: "en" });
  assert.deepEqual([words()["intro1|en"]?.status, state().notice], ["failed", null]);

  const answers = {
    howYouMeet: ["in_room", "in_room", "elsewhere"] as never,
    interests: ["design", "finance", "design"] as never,
    otherInterest: "Knitting",
  };
  const offline = server.control.trouble("PATCH /v1/me", { cut: "before" });
  await act("onboarding:finish", answers);
  assert.deepEqual([state().view, state().notice?.code], ["home", "network"]);
  offline();
  // After the session's end the account's own record decides, which has no answers yet.
  controller.sessionEnded();
  assert.equal(state().view, "onboarding");

  await act("onboarding:finish", answers);
  const { interests, otherInterest, onboarding } = (await client.api.getMe()).user;
  assert.deepEqual(interests, ["design", "finance"]);
  assert.equal(otherInterest, null, "nobody asked about it");
  assert.deepEqual(onboarding, { done: true, defaultOrgId: null, howYouMeet: ["in_room"] });
  await act("profile:save", { interests: [], orgName: "  Acme \n Ltd " });
  const { user } = state().me!;
  assert.deepEqual([user.interests, user.orgName, state().notice?.code], [[], "Acme Ltd", "profile_saved"]);
});
