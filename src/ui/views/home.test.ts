import assert from "node:assert/strict";
import { test } from "node:test";
import { recording } from "../testing/home-samples.ts";
import { sample } from "../testing/sample.ts";
import { homeHtml } from "./home.ts";

test("the card of this computer's meeting says what becomes of it, also once it has ended", () => {
  const { state, ui } = sample("en");
  const card = (change: object) => homeHtml({ ...state, live: { ...recording("en"), ...change } }, ui);
  assert.match(card({}), /class="[^"]*livecard".*Recording now/);
  assert.match(card({ status: "transcribing" }), /livecard paused.*Preparing the minutes/);
});
