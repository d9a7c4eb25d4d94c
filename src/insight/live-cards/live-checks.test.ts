import assert from "node:assert/strict";
import { test } from "node:test";
import type { CardClass } from "../../record/index.ts";
import { clausesOf } from "../language/clauses.ts";
import { numberUses } from "../language/number-uses.ts";
import { anEarlierMeeting } from "../testing/an-earlier-meeting.ts";
import { check, found } from "./live-checks.ts";
import { recordsOf } from "./memory-records.ts";

test("a quote is found by its meaning, not by its words", () => {
  const cases: [string, string, boolean][] = [
    ["the vendor can ship", "the vendor cannot ship", false],
    ["the vendor can ship", "The vendor can't ship.", false],
    ["the vendor can ship", "no problem, the vendor can ship the parts", true],
    ["the vendor can ship", "we will not print, and the vendor can ship", true],
    ["post the letters", "we will not print and post the letters", false],
    ["the office posts letters", "we will not print and the office posts letters", true],
    ["the bank checks 30 contracts", "the bank checks 30 invoices", false],
    ["the bank checks 30 contracts", "the bank checks thirty of those contracts", true],
    ["a discount of 25%", "a discount of 25 percent", true],
    ["a discount of 25%", "a discount of 25 units", false],
    ["خصم العميل 25 بالمئة", "خصم العميل 25 بالمائة", true],
    ["خصم 40%", "خصم 40 في المائة", true],
    ["المورد يقدر يشحن القطع", "المورد ما يقدر يشحن القطع", false],
    ["المورد يقدر يشحن القطع", "ما شاء الله، المورد يقدر يشحن القطع", true],
    ["المكتب سيرسل الخطابات", "لن نطبع، والمكتب سيرسل الخطابات", true],
    ["المكتب سيرسل الخطابات", "لن نطبع والمكتب سيرسل الخطابات", true],
    ["وقعنا اليوم 30 عقد", "وقعنا اليوم 30 من العقود", true],
    ["the price is 2.5 million", "the price is not 2.5 million", false],
    ["the", "the", false],
  ];
  for (const [quote, text, is] of cases) assert.equal(found(quote, [text]) === 0, is, `${quote} | ${text}`);
  assert.equal(found("open 50 branches", ["open 40 branches", "open 50 branches", "open 50 branches"]), 1);
});

test('"not" denies its own statement, and not the next one', () => {
  const denied = (text: string) => clausesOf(text).map(({ negated }) => negated);
  const cases: [string, boolean[]][] = [
    ["we will not print and post the letters", [true, true]],
    ["we will not print, and the office will post the letters", [true, false]],
    ["no, send it", [true, false]],
    ["we won't sign because the price rose", [true, false]],
    ["ما نوقع إلا بكرة", [false]],
    ["غير المورد الأول", [false]],
    ["عقد من غير المورد", [true]],
    ["بعد ما وقعنا", [false]],
    ["لازم أحد يوقع العقد قبل الخميس ولا يروح علينا", [false, true]],
    ["ما نوقع ولا ندفع", [true, true]],
    ["نفحص العينات مرة في الأسبوع لا أكثر", [false]],
  ];
  for (const [text, clauses] of cases) assert.deepEqual(denied(text), clauses, text);
});

test("one number may be several words", () => {
  assert.deepEqual(numberUses("two hundred and fifty of our chairs, 12% now"), [
    { v: 250, pct: false, noun: "chair" },
    { v: 12, pct: true, noun: null },
  ]);
});

const [record] = recordsOf([anEarlierMeeting()]);
const texts = ["So we open 50 branches in spring", "Someone has to sign the contract", "Fine"];

test("each class of card has its own conditions", () => {
  const facts = {
    ok: true,
    same: true,
    said: "open 50 branches",
    recorded: "Open 40 branches",
    differs: true,
    onPurpose: false,
    settled: false,
    owner: null,
    consequential: false,
    decisionNear: false,
    worthNow: true,
  } as const;
  const task = { said: "has to sign the contract", recorded: "", consequential: true };
  const cases: [string, CardClass, object, object, boolean][] = [
    ["a number against the record", "numeric", {}, {}, true],
    ["no record", "numeric", {}, { record: undefined }, false],
    ["another number than was said", "numeric", { said: "open branches in spring 60" }, {}, false],
    ["a number that the record lacks", "numeric", { recorded: "Open 45 branches" }, {}, false],
    ["the same number", "numeric", { recorded: "Open branches" }, {}, false],
    [
      "without a number",
      "numeric",
      { said: "stay where we are" },
      { texts: ["Ok, we stay where we are"] },
      true,
    ],
    ["changed knowingly", "numeric", { onPurpose: true }, {}, false],
    ["settled", "historical", { settled: true }, {}, false],
    ["not worth it", "historical", { worthNow: false }, {}, false],
    ["a made-up record", "historical", { recorded: "Close every shop" }, {}, false],
    ["a made-up line", "historical", { said: "close every shop" }, {}, false],
    ["without a record", "historical", {}, { record: undefined }, true],
    ["nobody took it", "commitment", task, {}, true],
    ["somebody did", "commitment", { ...task, owner: "Sara" }, {}, false],
    ["somebody did later", "commitment", task, { texts: [...texts, "I'll do it"] }, false],
    [
      "somebody did something else",
      "commitment",
      task,
      { texts: [...texts, "a", "b", "I'll call a taxi"] },
      true,
    ],
    ["another owner", "commitment", { said: "open 50 branches" }, { ownerConflict: true }, true],
    ["the record answers", "missing", { differs: false }, {}, true],
    ["near a decision", "dependency", { decisionNear: true }, {}, true],
    ["of no consequence", "other", { decisionNear: true }, {}, false],
  ];
  for (const [name, type, answer, asked, passes] of cases) {
    const outcome = check({ ...facts, ...answer }, { type, texts, record, ownerConflict: false, ...asked });
    assert.equal(outcome.pass, passes, name);
  }
  assert.equal(check({ ok: false }, { type: "other", texts, record, ownerConflict: false }).pass, false);
});
