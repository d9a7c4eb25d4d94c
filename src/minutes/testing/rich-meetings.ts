import { blankCard, type MeetingRecord, type Segment, unsortedContext } from "../../record/index.ts";
import { aMeeting, aPiece } from "../../record/testing/a-meeting.ts";

const gap = (i: number, t0: number, pause: Segment["pause"]) => aPiece({ i, t0, dur: 0, pause });

/** A filed meeting that has everything a meeting can have. */
export const english = (): MeetingRecord =>
  aMeeting({
    title: 'Launch "Kite"',
    startedAt: new Date(2026, 10, 3, 9, 5).getTime(),
    elapsed: 4530,
    lang: "en",
    context: {
      ...unsortedContext(),
      org: "orrin",
      state: "filed",
      project: "kite",
      source: { app: "Meet", bundle: null, surface: "browser" },
      calendarEvent: { title: "Kite:\nlaunch" },
    },
    summary: {
      title: "Launch",
      topic: "When Kite ships",
      summary: "Kite ships in March. The team is ready.\n\nOne risk stays.",
      attendees: ["Sara", "omar@orrin.example", "Lina"],
      topics: [
        {
          title: "Date",
          summary: "March won.",
          points: ["Press is booked"],
          speakers: ["Sara"],
          outcome: "1 March",
          startSec: 65,
        },
        { title: "Hiring", summary: "", points: [], speakers: [], outcome: "" },
      ],
      topicsDiscussed: ["Date", "Hiring"],
      tags: ["Launch plan", "launch, plan", "kite"],
      decisions: ["Kite ships on 1 March."],
      actionItems: [
        { task: "Book the hall", owner: "Omar", due: "2027-02-01", priority: "High" },
        { task: "Write the notes", owner: null, due: null },
      ],
      risks: ["The printer may be late"],
    },
    todo: { 1: true, 7: true },
    followup: {
      ...blankCard(),
      final: true,
      at: 1,
      ask: [{ q: "Who prints?", why: "Nobody took it", at: "12:04", score: 0.82 }],
    },
    error: "Could not save to your meetings folder: full",
    segments: [
      aPiece({ i: 0, lines: [{ t: 0.4, text: "Good morning" }] }),
      null,
      gap(2, 724, { seconds: 170, reason: "call" }),
      aPiece({ i: 3, lines: [{ t: 4503, text: "We ship on *1 March*" }] }),
    ],
  });

/** An unsorted meeting with the plain list of topics. */
export const arabic = (): MeetingRecord =>
  aMeeting({
    id: "2026-11-04-1430",
    title: "ميزانية الربع الأول",
    date: "Wednesday, November 4, 2026",
    startedAt: new Date(2026, 10, 4, 14, 30).getTime(),
    elapsed: 125,
    lang: "ar",
    context: unsortedContext(),
    detect: { auto: true, app: "Teams" },
    summary: {
      title: "ميزانية الربع الأول",
      topic: "الميزانية",
      summary: "اتفق الفريق على خفض المصاريف. هل يكفي ذلك؟ نعم.",
      attendees: ["سارة", "عمر"],
      topicsDiscussed: ["المصاريف"],
      tags: ["ميزانية", "خفض المصاريف"],
      decisions: ["خفض المصاريف بنسبة عشرة بالمئة"],
      actionItems: [{ task: "إرسال الجدول", owner: "عمر", due: "2026-11-08", priority: "Medium" }],
      risks: [],
    },
    segments: [
      aPiece({ i: 0, lines: [{ t: 3, text: "صباح الخير" }] }),
      gap(1, 60, { seconds: 20, reason: "manual" }),
      aPiece({ i: 2, lines: [{ t: 61, text: "نبدأ بالميزانية" }] }),
    ],
  });
