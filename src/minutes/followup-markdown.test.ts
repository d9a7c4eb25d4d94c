import assert from "node:assert/strict";
import { test } from "node:test";
import { blankCard, type FollowupCard, type MeetingRecord } from "../record/index.ts";
import { followupMd } from "./followup-markdown.ts";

const md = (card: Partial<FollowupCard>, options = {}, status: MeetingRecord["status"] = "recording") =>
  followupMd({ status, followup: { ...blankCard(), ...card } }, options)
    .slice(2)
    .join("\n");
const at = new Date(2026, 10, 3, 14, 7).getTime();
const held = [{ kind: "ask", item: { q: "?" } }] as const;

test("a card with nothing to show says why", () => {
  assert.deepEqual(followupMd({ status: "recording" }), []);
  assert.deepEqual(followupMd({ status: "done", followup: blankCard() }), [], "the server has none for it");
  const cases: [Partial<FollowupCard>, string][] = [
    [
      { off: true, ask: [{ q: "Hidden" }] },
      "_Follow-ups are off for this meeting: its text stays on this Mac until cloud summaries are allowed for its organisation._\n",
    ],
    [
      {},
      "_Live · listening. The first follow-ups appear after a couple of minutes of conversation, then keep updating._\n",
    ],
    [
      { at, elapsed: 1650, failNote: "Trying again shortly." },
      `_Live · updated 14:07, 28 min in. An item needs a score of 60% to appear and leaves when it falls under 50%; this section rewrites itself while the meeting runs._

_Trying again shortly._

Nothing is worth interrupting for right now.
`,
    ],
    [{ at, final: true, off: true }, "Nothing was left open.\n"],
    [{ final: true }, ""],
    [
      { at, final: true, held: [...held] },
      "_One item rests on an earlier meeting and waits until you say, on the card, whether that meeting is related._\n",
    ],
    [
      { at, final: true, held: [...held, ...held] },
      "_2 items rest on an earlier meeting and wait until you say, on the card, whether that meeting is related._\n",
    ],
  ];
  for (const [card, text] of cases) assert.equal(md(card), text);
});

test("a closing card, with a model's text that can't become a link or markup", () => {
  const ref = { id: "a", title: "Plan [x]", date: "2026-10-01" };
  const notes = new Map([
    ["a", "Plan"],
    ["b", "a#b"],
  ]);
  const card: Partial<FollowupCard> = {
    final: true,
    at,
    ask: [
      { q: "Who?", why: "No owner", at: "5:30", score: 0.29 },
      { q: "[[[Link]]] ![x] <b>", why: "" },
      { q: "[pay here](http://x.example)\n# Now", why: "" },
    ],
    better: [{ idea: "Start small", why: "Less risk", ref, planned: true }],
    check: [{ claim: "X", note: "Y", at: "12:30", score: 0.82, basis: "knowledge" }],
    link: [{ item: "Touches it", ref: { ...ref, id: "b" }, auto: true }],
    loose: [{ item: "Parking" }],
  };
  assert.equal(
    md(card, { noteOf: (id: string) => notes.get(id) }),
    `**Ask in your follow-up**

1. Who? — No owner _(5:30 · 29%)_
2. [ [ [Link] ] ] ! [x] ‹b>
3. [pay here] (http://x.example) # Now

**Worth adding**

- Start small — Less risk ↗ [[Plan|2026-10-01 · Plan  x ]] _(planned for today)_

**Check this**

- "X" — Y _(12:30 · 82% · verify)_

**Linked to earlier meetings**

- Touches it ↗ 2026-10-01 · Plan  x  _(linked automatically)_

**Loose ends**

- Parking
`,
  );
  assert.match(md({ ...card, final: false }, {}, "done"), /^\*\*Ask in your follow-up/);
  assert.match(md({ ...card, final: false }), /\*\*Ask before you leave\*\*.*\*\*Still open\*\*/s);
});
