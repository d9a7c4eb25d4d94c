import type { MinutesContent } from "../../minutes/minutes-content.ts";
import type { Language } from "../../words/language.ts";
import { itemText } from "../../words/status.ts";
import { shortDue } from "./short-due.ts";
import { clock, str, txl } from "./toolkit.ts";

/** The minutes as the clipboard takes them: plain lines, a section only where there is something in it. */
export function minutesText(content: MinutesContent, now: number, lang: Language): string {
  const say = (english: string) => txl(english, lang);
  const heading = (english: string) => ["", `${say(english)}:`];
  const section = (english: string, lines: readonly string[]) =>
    lines.length > 0 ? [...heading(english), ...lines.map((line) => `- ${line}`)] : [];

  const tasks = content.tasks.map(({ done, task, owner, due }) => {
    const about = [str(owner).trim(), shortDue(due, now, lang)].filter(Boolean).join(", ");
    return `${done ? "[x] " : ""}${str(task)}${about && ` (${about})`}`;
  });
  const [first, ...more] = content.decisions;
  return [
    content.title || say("Untitled meeting"),
    ...(content.topic ? [content.topic] : []),
    ...(first !== undefined && more.length === 0
      ? ["", `${say("Decision")}: ${first}`]
      : section("Decisions", content.decisions)),
    ...(content.summary ? ["", content.summary] : []),
    ...section("Who does what", tasks),
    ...section("Attendees", content.attendees),
    ...(content.topics.length > 0
      ? [...heading("Topics discussed"), ...topicLines(content.topics, say)]
      : section("Topics discussed", content.discussed)),
    ...(content.tags.length > 0
      ? ["", `${say("Tags")}: ${content.tags.map((tag) => `#${tag}`).join(" ")}`]
      : []),
    ...section("Risks & open questions", content.risks),
    ...section("Follow up", content.followups.map(itemText).filter(Boolean)),
  ].join("\n");
}

const topicLines = (topics: MinutesContent["topics"], say: (english: string) => string): string[] =>
  topics.flatMap((topic, i) => [
    "",
    `${i + 1}. ${topic.title}${topic.startSec === undefined ? "" : ` (${clock(topic.startSec)})`}`,
    ...(topic.summary ? [topic.summary] : []),
    ...topic.points.map((point) => `- ${point}`),
    ...(topic.speakers.length > 0 ? [`${say("Who spoke")}: ${topic.speakers.join(", ")}`] : []),
    ...(topic.outcome ? [`${say("Outcome")}: ${topic.outcome}`] : []),
  ]);
