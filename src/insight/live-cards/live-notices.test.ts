import assert from "node:assert/strict";
import { test } from "node:test";
import { anEarlierMeeting } from "../testing/an-earlier-meeting.ts";
import { scripted } from "../testing/scripted-model.ts";
import { step } from "./live-step.ts";

const conflict = { kind: "advice", type: "conflict" };
const question = { kind: "question", type: "question" };
const gap = { kind: "followup", type: "task-gap", owner: "none", impact: "high" };
const open = { kind: "anticipate", type: "open-issue", impact: "high" };

type Noticed = {
  /** What the earlier meeting of 20 August decided. */
  record?: string;
  /** Or left to do, and to whom. */
  task?: string;
  said: string;
  what: object;
  text: string;
  /** The words that the model quotes of what was said; the whole line unless it is named. */
  quote?: string;
  later?: string[];
};

/** What a careful model noticed in half a year of meetings, in both languages and both mixed. */
const NOTICED: Noticed[] = [
  {
    record: "The fit-out budget per branch is 350 thousand riyals",
    said: "So with four hundred and twenty thousand per branch for the fit-out we can start",
    what: conflict,
    text: "Fit-out was said at 420 thousand; the record of 20 August says 350 thousand",
  },
  {
    record: "ميزانية الحملة 20 مليونًا",
    said: "عندنا خمسة وعشرين مليون للحملة فما في مشكلة",
    what: conflict,
    text: "ذُكر أن ميزانية الحملة 25 مليونًا، ومحضر 20 أغسطس يقول 20 مليونًا",
    quote: "عندنا خمسة وعشرين مليون للحملة",
  },
  {
    record: "Tap takes 2.5 percent of each payment",
    said: "Tap ياخذون ثلاثة ونص بالمية على كل عملية",
    what: conflict,
    text: "ذُكر أن Tap تأخذ 3.5٪، ومحضر 20 أغسطس يقول 2.5٪",
  },
  {
    record: "ندفع للقنوات ثلاثة ملايين ونصف المليون",
    said: "We book the channels for four and a half million riyals today",
    what: conflict,
    text: "The channels were said at 4.5 million; the record of 20 August says 3.5 million",
  },
  {
    record: "The first branch opens in Riverside on 12 September",
    said: "Riverside opens on the twentieth of September, so they must be ready by then",
    what: conflict,
    text: "Riverside was said to open on 20 September; the record of 20 August says 12 September",
    quote: "Riverside opens on the twentieth of September",
  },
  {
    record: "The old system stays until December",
    said: "والـ old system نطفيه في أكتوبر",
    what: conflict,
    text: "ذُكر إيقاف النظام القديم في أكتوبر، ومحضر 20 أغسطس يقول إنه يبقى حتى ديسمبر",
  },
  {
    record: "The press kit is ready on 1 October",
    said: "الملف الصحفي متى يجهز؟",
    what: question,
    text: "متى يجهز الملف الصحفي؟ محضر 20 أغسطس يقول 1 أكتوبر",
  },
  {
    task: "مراجعة عقد القاعة مع القانونية",
    said: "وعقد القاعة وصل، خلاص نوقعه بكرة الصبح",
    what: open,
    text: "سيوقع عقد القاعة غدًا، ومراجعته مع القانونية ما زالت مفتوحة",
  },
  {
    said: "Somebody has to tell the port authority about the late container, otherwise there's a fine",
    what: gap,
    text: "Nobody has taken telling the port authority about the late container",
    later: [
      "Yes, that's urgent",
      "Anything else?",
      "The coffee machine is broken",
      "I'll call the service for the machine",
    ],
  },
];

test("what a careful model notices becomes a card, in each language", async () => {
  for (const { record, task, said, what, text, quote = said, later = ["Fine"] } of NOTICED) {
    const earlier = anEarlierMeeting({
      date: "2026-08-20",
      decisions: record ? [record] : [],
      open: task ? [{ task, owner: "Badr" }] : [],
    });
    const remembered = record ?? task;
    const rec = record ? "m1.d0" : task ? "m1.t0" : null;
    const { call } = scripted({
      detect: [{ ...what, text, rec, at: "00:00" }],
      verify: {
        p1: {
          same: true,
          differs: what === conflict,
          conseq: true,
          near: true,
          said: quote,
          rec: remembered ?? "",
        },
      },
    });
    const lines = [said, ...later].map((line, i) => ({ t: i * 10, text: line }));
    const { cards } = await step(null, { lines, earlier: [earlier], call, now: () => 0 });
    assert.deepEqual(
      cards.map(({ item }) => item.q ?? item.claim),
      [text],
    );
    assert.ok(cards[0]!.item.why!.includes(quote), cards[0]!.item.why);
  }
});
