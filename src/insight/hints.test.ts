import assert from "node:assert/strict";
import { test } from "node:test";
import { hints } from "./hints.ts";
import { liveLines } from "./live-lines.ts";
import { recordsOf } from "./live-memory.ts";
import { PARAMS } from "./live-params.ts";
import { anEarlierMeeting } from "./testing/an-earlier-meeting.ts";

const linesOf = (...texts: string[]) => liveLines(texts.map((text, i) => ({ t: i * 10, text })));

const records = recordsOf([
  anEarlierMeeting({
    ref: "m1",
    decisions: ["Open 40 branches"],
    open: [{ task: "Paint" }, { task: "Check the lease of the workshop with the lawyer" }],
  }),
  anEarlierMeeting({ ref: "m2", id: "a", decisions: ["Open 30 branches"] }),
]);
const left = "Someone has to sign the contract";
const [nod, ...talk] = ["Yes", "Next point", "Roses or lilies"];

test("hints point at numbers, untaken tasks and a commitment over open records, in this order", async () => {
  const said = linesOf(
    "We open 60 branches",
    "Tomorrow we sign the lease of the workshop",
    left,
    nod,
    ...talk,
    "I'll do it",
    "We open 50 branches",
    "So fifty-five branches open",
    "As I told the bank, we open sixty branches",
  );
  const task = "[00:20] a consequential task; nobody has taken it yet";
  const found = [
    "[01:10] says 50; record m1.d0 says 40",
    "[01:20] says 55; record m1.d0 says 40",
    "[01:30] says 60; record m1.d0 says 40",
    task,
    "[00:10] the room moves to commit; open records: m1.t1",
  ];
  assert.deepEqual(await hints(said, 0, records, 9), found);
  assert.deepEqual(await hints(said, 0, records, PARAMS.maxHints), found.slice(0, 4));
  assert.deepEqual(await hints(said, 0, [], PARAMS.maxHints), [task], "no earlier meetings");
  assert.deepEqual(await hints(said, 90, records, PARAMS.maxHints), [], "nothing new");
});

test("another number is one only where both sentences say the same besides", async () => {
  const rent = "The rent of the office is 25,000 riyals a month";
  const cases: [decision: string, said: string | string[], isHint: boolean][] = [
    [rent, "The office rent is thirty thousand a month", true],
    [rent, "The office rent is thirty thousand a year", false],
    [rent, "The rent of the old office was thirty thousand a month", false],
    ["Open 40 branches", "Thirty branches are open", false],
    ["Open 40 branches", "We open thirty of the branches", false],
    ["Open 40 branches", "If the bank agrees we open fifty branches", false],
    ["Open 40 branches", "We open four thousand branches", false],
    ["Open 40 branches", ["We open fourteen branches", "Sorry, forty"], false],
    ["Open 40 branches", ["We said forty", "Now we open fifty branches"], false],
    ["A van costs at most 95,000 riyals", "The van costs ninety thousand", false],
    ["خصم 15 بالمئة للعملاء القدامى", "العملاء القدامى لهم خصم عشرين بالمية", true],
    ["راتب المعلمة 7,500 ريال", "كتبنا في الإعلان تسعة آلاف ريال راتب المعلمة", true],
    ["مدة الضمان 36 شهرًا", "بقي من مدة الضمان أربعة وعشرون شهرًا", false],
  ];
  for (const [decision, said, isHint] of cases) {
    const found = await hints(
      linesOf(...[said].flat()),
      -1,
      recordsOf([anEarlierMeeting({ decisions: [decision] })]),
      4,
    );
    assert.equal(found.length > 0, isHint, String(said));
  }
});

test("a record that a newer one may have replaced gives no hint", async () => {
  const known = recordsOf([
    anEarlierMeeting({ ref: "m1", decisions: ["Open 35 branches instead of 40"] }),
    anEarlierMeeting({ ref: "m2", id: "a", decisions: ["Open 40 branches"] }),
  ]);
  assert.deepEqual(await hints(linesOf("We open fifty branches"), -1, known, 4), []);
});

test("a task is left to nobody only where the meeting goes on to its next point", async () => {
  const cases: [lines: string[], isHint: boolean][] = [
    [[left, nod, ...talk], true],
    [[left, nod, ...talk, "I'll do it"], true],
    [[left, nod, talk[0]!, "I'll do it"], false],
    [[left], false],
    [[left, "Omar", ...talk], false],
    [[left, nod, "Omar signs", talk[0]!], false],
    [[left, nod, talk[0]!, "Omar signs"], false],
    [["If we win someone has to sign the contract", nod, ...talk], false],
    [["لازم أحد يوقع العقد قبل الخميس", "صح", "ننتقل للحفلة", "القهوة بردت"], true],
    [["لازم أحد يوقع العقد قبل الخميس", "صح", "نكمل", "سارة توقعه"], false],
  ];
  for (const [lines, isHint] of cases)
    assert.equal((await hints(linesOf(...lines), -1, [], 4)).length > 0, isHint, lines.join(" / "));
});

test("a commitment brings up only the open checks of the same thing", async () => {
  const sign = "Agreed, we sign the lease of the workshop";
  const cases: [task: string, lines: string[], isHint: boolean][] = [
    ["Check the lease of the workshop with the lawyer", [sign], true],
    ["Check the lease of the workshop with the lawyer", ["The lawyer called", sign], false],
    ["Check the lease of the workshop with the lawyer", ["We won't sign the lease of the workshop"], false],
    ["Check the invoices of the printer", [sign], false],
    ["Sign the lease of the workshop", [sign], false],
    ["مراجعة عقد النظافة مع الشؤون القانونية", ["اتفقنا، نوقع عقد النظافة غدًا"], true],
  ];
  for (const [task, lines, isHint] of cases) {
    const known = recordsOf([anEarlierMeeting({ open: [{ task }] })]);
    assert.equal((await hints(linesOf(...lines), -1, known, 4)).length > 0, isHint, `${task}: ${lines}`);
  }
});
