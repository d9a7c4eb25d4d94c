import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds, settle } from "../base/testing/moved-clock.ts";
import type { Desktop, MediaAccess, MediaKind, MessageOptions } from "../desktop/index.ts";
import { createPermissions } from "./permissions.ts";

/** A system whose answers the test sets, and a list of what it was asked for. */
function system(
  platformId: string,
  access: Partial<Record<MediaKind, MediaAccess>>,
  lang: "en" | "ar" = "en",
) {
  const events: string[] = [];
  const clock = movedClock();
  let press = 0;
  const answers = { microphoneAfterPrompt: "granted" as MediaAccess };
  const desktop = {
    media: {
      access: (kind: MediaKind) => access[kind] ?? "unknown",
      askForMicrophone: async () => {
        events.push("prompt");
        access.microphone = answers.microphoneAfterPrompt;
        return access.microphone === "granted";
      },
      listScreens: async () => {
        events.push("screens listed");
        return [];
      },
    },
    dialogs: {
      message: async (options: MessageOptions) => {
        events.push(`dialog: ${options.message} [${options.buttons.join(" | ")}]`);
        return { button: press };
      },
    },
    files: {
      openAddress: async (address: string) => {
        events.push(`opened ${address.split(/[?:]/).at(-1)}`);
      },
    },
  } as unknown as Desktop;
  const permissions = createPermissions({
    desktop,
    platformId,
    clock,
    getWindow: () => null,
    log: () => {},
    lang: () => lang,
  });
  return { permissions, events, clock, access, answers, press: (button: number) => (press = button) };
}

test("each system is asked in the most direct way it has", async () => {
  const cases: [string, MediaAccess, Record<string, unknown>, string[]][] = [
    ["darwin", "granted", { status: "granted", prompted: false, opened: false }, []],
    ["darwin", "not-determined", { status: "granted", prompted: true, opened: false }, ["prompt"]],
    ["darwin", "denied", { status: "denied", prompted: false, opened: true }, ["opened Privacy_Microphone"]],
    ["win32", "denied", { status: "denied", prompted: false, opened: true }, ["opened privacy-microphone"]],
  ];
  for (const [platformId, before, expected, happened] of cases) {
    const { permissions, events } = system(platformId, { microphone: before });
    assert.deepEqual(await permissions.requestKind("microphone"), { kind: "microphone", ...expected });
    assert.deepEqual(events, happened, `${platformId} ${before}`);
  }
});

test("two quick presses raise one prompt, and a camera is refused", async () => {
  const { permissions, events } = system("darwin", { microphone: "not-determined" });
  const [first, second] = await Promise.all([
    permissions.requestKind("microphone"),
    permissions.requestKind("microphone"),
  ]);
  assert.deepEqual(events, ["prompt"]);
  assert.equal(first, second);
  assert.equal((await permissions.requestKind("camera")).error, "unknown_kind");
});

test("the screen's sound on macOS: the prompt first, then the settings; usable only after a restart", async () => {
  const { permissions, events, clock, access } = system("darwin", { screen: "denied" });
  assert.equal(permissions.status("screen"), "denied");
  const asked = permissions.requestKind("screen");
  await settle();
  assert.equal(permissions.snapshot().busy.screen, true);
  await clock.advance(seconds(2));
  assert.equal((await asked).opened, true);
  assert.deepEqual(events, ["screens listed", "opened Privacy_ScreenCapture"]);
  assert.equal(permissions.restartNeeded(), false);
  access.screen = "granted";
  assert.equal(permissions.restartNeeded(), true);
  for (const id of ["win32", "linux"])
    assert.equal(system(id, {}).permissions.status("screen"), "not-needed");
});

test("the onboarding's request speaks the person's language and opens the settings only when asked to", async () => {
  const { permissions, events, press } = system("darwin", { microphone: "denied", screen: "granted" }, "ar");
  press(1);
  assert.deepEqual(await permissions.request(), { microphone: "denied", explained: false });
  assert.deepEqual(events, ["dialog: تعذّر على «كافو» استخدام الميكروفون [فتح إعدادات النظام | ليس الآن]"]);
  press(0);
  await permissions.request();
  assert.equal(events.at(-1), "opened Privacy_Microphone");
});
