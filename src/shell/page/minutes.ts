import { esc } from "../../base/escape-html.ts";
import { type ActionItem, clockOf, type MeetingRecord, piecesOf } from "../../record/index.ts";
import { icon } from "../../ui/icons.ts";
import { directionOf, own, part } from "./texts.ts";

/** The callout over the minutes: the summary, or what the reader may expect in its place. */
export function summaryPart(meeting: MeetingRecord): string {
  const callout = (words: string) => part(icon("bulb"), words, "summary");
  const bars = (count: number) => `<div class="bars">${"<i></i>".repeat(count)}</div>`;
  const { summary, status } = meeting;
  if (summary) return summary.summary ? callout(paragraphs(summary.summary)) : "";
  if (status === "recording")
    return callout(
      '<p class="dim">The summary appears here when the meeting ends. The transcript below fills in as people talk.</p>',
    );
  if (status === "transcribing") return callout(bars(3));
  if (status === "summarizing")
    return callout(bars(3)) + part("Decisions", bars(2)) + part("Action Items", bars(3));
  // Minutes that wait for the owner's answer are still to come.
  if (status === "done" && !meeting.error && !meeting.pending)
    return part("", '<p class="dim">Nothing to summarize.</p>');
  return "";
}

/** What was decided, who does what, who was there and what is open. */
export function minutesParts(meeting: MeetingRecord): string {
  const { summary } = meeting;
  if (!summary) return "";
  const bullets = (heading: string, id: string, texts: string[]) =>
    texts.length > 0
      ? part(
          heading,
          `<ul class="bul">${texts.map((text) => `<li dir="${directionOf(text)}">${esc(text)}</li>`).join("")}</ul>`,
          id,
        )
      : "";
  const items = summary.actionItems;
  return [
    // Names stand side by side, so their marks keep to one side whatever their script.
    summary.attendees.length > 0
      ? part(
          "Attendees",
          `<ul class="bul names">${summary.attendees.map((name) => `<li>${own(name)}</li>`).join("")}</ul>`,
          "attendees",
        )
      : "",
    bullets("Topics Discussed", "topics", summary.topicsDiscussed),
    bullets("Decisions", "decisions", summary.decisions),
    items.length > 0
      ? part(
          "Action Items",
          items.map((item, i) => actionItem(item, i, meeting.todo?.[i] === true)).join(""),
          "actions",
        )
      : "",
    bullets("Risks &amp; Open Questions", "risks", summary.risks),
  ].join("");
}

function actionItem({ task, owner, due, priority }: ActionItem, index: number, done: boolean): string {
  const bit = (look: string, content: string) => `<span class="bit ${look}">${content}</span>`;
  return [
    `<div class="todoline${done ? " on" : ""}" dir="${directionOf(task)}" data-todo="${index}">`,
    `<button type="button" class="tick" role="checkbox" aria-checked="${done}" aria-label="${esc(task)}">${icon("check", 12)}</button>`,
    `<span>${esc(task)}</span>`,
    owner && owner !== "null" ? bit("", icon("person", 14) + own(owner)) : "",
    due ? bit("", icon("calendar", 14) + own(due)) : "",
    priority ? bit(esc(priority), esc(priority)) : "",
    "</div>",
  ].join("");
}

export function transcriptLines(meeting: MeetingRecord): { count: string; html: string } {
  const lines = piecesOf(meeting).flatMap((piece) => piece.lines);
  const html = lines.map(
    ({ t, text }) =>
      `<div class="line"><time dir="ltr">${clockOf(t)}</time><p dir="auto">${esc(text)}</p></div>`,
  );
  return {
    count: lines.length === 1 ? "1 line" : `${lines.length} lines`,
    html: html.join("") || '<div class="line"><span></span><p class="dim">Waiting for speech…</p></div>',
  };
}

const paragraphs = (text: string): string =>
  text
    .split(/\n+/)
    .filter((line) => line.trim())
    .map((line) => `<p class="lead" dir="${directionOf(line)}">${esc(line)}</p>`)
    .join("");
