import assert from "node:assert/strict";
import { test } from "node:test";
import type { UiState } from "../../state/index.ts";
import { allSamples } from "../../testing/all-samples.ts";
import { windowPage } from "../testing/window-page.ts";

/** Plays a drag within the page: where from, where to, and what it carries besides. */
const DRAG = `((from, to, foreign) => {
  const dataTransfer = new DataTransfer();
  if (foreign) dataTransfer.setData("text/plain", foreign);
  const send = (type, target) => target.dispatchEvent(
    new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer, relatedTarget: null }));
  const source = document.querySelector(from);
  const isFree = () => send("dragover", document.querySelector(to));
  if (foreign) return !isFree();
  send("dragstart", source);
  const marked = [document.querySelector(".orgsw").open, !isFree(), document.querySelector(".dropping") !== null];
  send("drop", document.querySelector(to));
  send("dragend", source);
  return marked.join();
})`;

test("a shared meeting dragged onto an organisation is filed there, and dropped elsewhere nowhere", async (t) => {
  const page = await windowPage(t);
  const { state: list } = allSamples["meetings: list"]!("en");
  const meetings = { ...list.meetings!, more: false };
  const state = { ...list, meetings, home: { ...list.home, sharedTotal: 2 } };
  await page.push(state);
  page.forget();
  const [row, id] = [
    `[data-drag-share]`,
    await page.run("document.querySelector('[data-drag-share]').dataset.dragShare"),
  ];
  const drag = (to: string, foreign?: string) =>
    page.run(`${DRAG}(${JSON.stringify([row, to, foreign]).slice(1, -1)})`);

  assert.equal(await drag('[data-drop-org="o2"]', "a file"), false, "nothing from outside is taken");
  assert.equal(await drag(".olist > :not([data-drop-org])"), "true,false,false");
  await page.wait(400);
  assert.deepEqual(page.sent(), []);
  assert.equal(await drag('[data-drop-org="o2"]'), "true,true,true");
  // The list stands still until the row has arrived.
  await page.push({ ...state, view: "home" });
  assert.equal(await page.run("document.querySelector('.meetings, .mitem') !== null"), true);
  assert.deepEqual(page.sent(), []);
  await page.wait(500);
  assert.deepEqual(page.sent(), [["share:file", { meetingId: id, orgId: "o2" }]]);
  assert.equal(await page.run("document.querySelector('.mitem') === null"), true);
  assert.equal(await page.run("document.querySelector('.orgsw').open"), false);
});

test("a double click on Remove access removes one person and undoes nothing", async (t) => {
  const page = await windowPage(t);
  const { state } = allSamples["share: people"]!("en");
  const share = state.share!;
  const push = (change: Partial<UiState["share"]>) => page.push({ ...state, share: { ...share, ...change } });
  await push({});
  const [first, ...others] = share.items;
  const { x, y } = await page.placeOf('[data-a="share:remove"]');
  const click = async (clickCount: number) => {
    for (const type of ["mousePressed", "mouseReleased"])
      await page.mouse(type, x, y, { button: "left", clickCount });
  };
  page.forget();
  await click(1);
  await push({ items: others, undo: true });
  await click(2);
  assert.deepEqual(page.sent(), [["share:remove", { shareId: first!.id }]]);
  // A moment later Undo can be pressed.
  await page.wait(700);
  await page.click('[data-a="share:undo"]');
  assert.equal(page.sent().at(-1)![0], "share:undo");
});

test("a typed address stays in the share field until sharing has worked", async (t) => {
  const page = await windowPage(t);
  const { state } = allSamples["share: people"]!("en");
  const push = (change: Partial<UiState["share"]>) =>
    page.push({ ...state, share: { ...state.share!, undo: false, ...change } });
  const look = () =>
    page.run(`[document.querySelector('[data-scope="share"] [data-f="q"]').value,
      document.querySelector(".shgo").disabled].join()`);
  await push({ q: "" });
  assert.equal(await look(), ",true");
  await page.click('[data-scope="share"] [data-f="q"]');
  await page.type("a@b.example");
  assert.equal(await look(), "a@b.example,false");
  await page.key("Enter");
  assert.equal(await look(), "a@b.example,true");
  const shared = page.sent().filter(([name]) => name === "share:add");
  assert.deepEqual(shared, [["share:add", { q: "a@b.example" }]]);
  await push({ q: "a@b.example", error: "shareFailed" });
  assert.equal(await look(), "a@b.example,false", "Share can be tried again");
  await page.key("Enter");
  await push({ q: "", justShared: true });
  assert.equal(await look(), ",true");
});
