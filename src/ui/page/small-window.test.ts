import assert from "node:assert/strict";
import { test } from "node:test";
import { allSamples } from "../testing/all-samples.ts";
import { windowPage } from "./testing/window-page.ts";

/** Runs in the page: the follow-ups' buttons that are in sight, and what takes their clicks instead of them. */
function covered(): { seen: number; under: string[] } {
  const pane = document.querySelector(".main")!;
  const dock = document.querySelector(".ldock")!;
  const under: string[] = [];
  let seen = 0;
  for (pane.scrollTop = 0; ; pane.scrollTop += 60) {
    for (const button of document.querySelectorAll(".feed button")) {
      const box = button.getBoundingClientRect();
      const top = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
      if (!top || dock.contains(top)) continue;
      seen++;
      if (!button.contains(top)) under.push(`${button.textContent}: ${top.className}`);
    }
    if (pane.scrollTop + pane.clientHeight >= pane.scrollHeight - 1) return { seen, under };
  }
}

test("in the smallest window only the dock itself lies over the follow-ups' buttons", async (t) => {
  const page = await windowPage(t);
  page.window.setBounds({ width: 820, height: 560 });
  await page.push(allSamples["live: follow-ups and answers wanted"]!("en").state);
  await page.wait(500);
  assert.equal(await page.run("innerWidth"), 820);
  const { seen, under } = (await page.run(`(${covered})()`)) as ReturnType<typeof covered>;
  assert.deepEqual(under, []);
  assert.ok(seen > 20, `${seen} buttons`);
});
