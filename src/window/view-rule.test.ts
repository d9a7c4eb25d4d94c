import assert from "node:assert/strict";
import { test } from "node:test";
import { shownView } from "./view-rule.ts";

test("the screen that shows follows from where the person went, the sign-in, the onboarding and the recording", () => {
  const at = {
    stored: "home",
    hasSession: true,
    isAsked: false,
    isWelcomed: true,
    currentId: null,
    inBackground: null,
    isFollowing: false,
    hasMinutes: false,
  } as const;
  const cases = [
    [{}, "home"],
    [{ hasSession: false, stored: "settings" }, "signin"],
    [{ isAsked: true, currentId: "a" }, "signin"],
    [{ isWelcomed: false, stored: "settings" }, "onboarding"],
    [{ isWelcomed: false, stored: "meeting" }, "onboarding"],
    [{ isWelcomed: false, stored: "meeting", hasMinutes: true }, "meeting"],
    [{ isWelcomed: false, currentId: "a" }, "live"],
    [{ currentId: "a" }, "live"],
    [{ currentId: "a", inBackground: "a" }, "home"],
    [{ currentId: "b", inBackground: "a" }, "live"],
    [{ isWelcomed: false, currentId: "a", inBackground: "a" }, "onboarding"],
    [{ currentId: "a", inBackground: "a", stored: "live" }, "live"],
    [{ currentId: "a", stored: "settings" }, "settings"],
    [{ stored: "live" }, "home"],
    [{ stored: "live", isFollowing: true }, "live"],
    [{ stored: "meeting" }, "home"],
    [{ stored: "meeting", hasMinutes: true }, "meeting"],
  ] as const;
  for (const [standing, view] of cases)
    assert.equal(shownView({ ...at, ...standing }), view, JSON.stringify(standing));
});
