import assert from "node:assert/strict";
import { test } from "node:test";
import { testStore } from "../../meetings/testing/test-store.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";
import { createMinutesMapping } from "../records/minutes.ts";
import { testApi } from "../testing/test-api.ts";
import { createSpeakers } from "./speakers.ts";

test("speakers that arrive in somebody else's session change nothing", async (t) => {
  const { store } = testStore(t);
  const { api } = await testApi(t, async ({ route }) => {
    if (route === "POST /v1/auth/guest") return { accessToken: "a2", refreshToken: "r2" };
    await api.guest();
    return { id: "m", status: "done", title: "Late", speakersState: "done", speakers: [{ key: "A" }] };
  });
  const speakers = createSpeakers({
    store,
    api,
    log() {},
    rules: { serverId: () => "m" },
    applyMinutes: createMinutesMapping().applyMinutes,
  });
  const meeting = aMeeting({ status: "done" });
  const before = structuredClone(meeting);
  assert.equal(await speakers.refresh(meeting), false);
  assert.deepEqual(meeting, before);
});
