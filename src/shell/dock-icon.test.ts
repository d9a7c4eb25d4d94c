import assert from "node:assert/strict";
import { test } from "node:test";
import type { DesktopWindow } from "../desktop/index.ts";
import { createDockIcon } from "./dock-icon.ts";

test("the Dock icon goes with the last window, whichever that is", () => {
  let isVisible = false;
  const inDock = createDockIcon({ setDockVisible: (visible) => void (isVisible = visible) });
  const open = () => {
    let close = () => {};
    inDock({ on: (_: "closed", run: () => void) => void (close = run) } as unknown as DesktopWindow);
    return () => close();
  };
  const [closeApp, closeMeeting] = [open(), open()];
  closeApp();
  assert.equal(isVisible, true);
  closeMeeting();
  assert.equal(isVisible, false);
});
