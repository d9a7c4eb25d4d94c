import { isRecord } from "../base/is-record.ts";
import { lineOf, saysNothing } from "../base/model-text.ts";
import { mmss, type TopicBlock } from "../record/index.ts";

/**
 * The detailed part of the minutes, topic by topic. A language model writes it, so every field is checked and
 * clipped, and what doesn't fit is left out.
 */
export const LIMITS = {
  topics: 20,
  title: 120,
  summary: 1500,
  points: 15,
  point: 500,
  speakers: 12,
  speaker: 80,
  outcome: 700,
} as const;

/** No recording reaches 100 hours: a later start is made up. */
const LATEST_START = 360_000;

/** One line of text of at most `n` code points; the empty text for anything that says nothing. */
export function clip(value: unknown, n: number): string {
  if (typeof value !== "string") return "";
  const text = value.replace(/\s+/g, " ").trim();
  if (saysNothing(text)) return "";
  const points = [...text];
  return points.length <= n
    ? text
    : `${points
        .slice(0, n - 1)
        .join("")
        .trimEnd()}…`;
}

export function clipList(list: unknown, max: number, n: number): string[] {
  const kept = new Map<string, string>();
  for (const item of Array.isArray(list) ? list : []) {
    if (kept.size >= max) break;
    const text = clip(item, n);
    const key = text.toLowerCase();
    if (text && !kept.has(key)) kept.set(key, text);
  }
  return [...kept.values()];
}

/** The second at which a topic began, from a number or a time mark: 75:03, [01:02:03]. */
export function startOf(value: unknown): number | null {
  const mark = typeof value === "string" && value.match(/^\s*\[?(?:(\d{1,2}):)?(\d{1,4}):([0-5]\d)\]?\s*$/);
  const second = mark ? Number(mark[1] ?? 0) * 3600 + Number(mark[2]) * 60 + Number(mark[3]) : value;
  return typeof second === "number" && second >= 0 && second < LATEST_START ? Math.floor(second) : null;
}

/** The model's topics, checked. `maxSec` is the meeting's length when it is known. */
export function topicsOf(topics: unknown, { maxSec = 0 }: { maxSec?: number } = {}): TopicBlock[] {
  const kept = new Map<string, TopicBlock>();
  for (const entry of Array.isArray(topics) ? topics : []) {
    if (kept.size >= LIMITS.topics) break;
    const given = typeof entry === "string" ? { title: entry } : entry;
    if (!isRecord(given)) continue;
    const title = clip(given.title, LIMITS.title);
    if (!title || kept.has(title.toLowerCase())) continue;
    const start = startOf(given.start ?? given.startSec);
    // A little past the end is a rounding of the model's; more is a time it made up.
    const known = start !== null && !(maxSec > 0 && start > maxSec + 60);
    kept.set(title.toLowerCase(), {
      title,
      summary: clip(given.summary, LIMITS.summary),
      points: clipList(given.points, LIMITS.points, LIMITS.point),
      speakers: clipList(given.speakers, LIMITS.speakers, LIMITS.speaker).filter((who) => !who.includes("@")),
      outcome: clip(given.outcome, LIMITS.outcome),
      ...(known ? { startSec: start } : {}),
    });
  }
  return [...kept.values()];
}

/** The plain list of what was discussed. */
export function discussedOf(topics: readonly TopicBlock[], fallback: unknown): string[] {
  return topics.length > 0 ? topics.map((topic) => topic.title) : clipList(fallback, 40, 300);
}

type TopicLinks = {
  /** Turns a speaker's name into other text, such as a link. */
  who?: (name: string) => string;
  /** Text behind the heading of the topic at this position. */
  after?: (index: number) => string;
};

export function topicsMd(
  topics: readonly TopicBlock[],
  { who = lineOf, after = () => "" }: TopicLinks = {},
): string[] {
  return topics.flatMap(({ startSec, points, ...topic }, i) => {
    const start = startSec === undefined ? "" : mmss(startSec);
    const about = [start, topic.speakers.map(who).join(", ")].filter(Boolean).join(" · ");
    return [
      `### ${i + 1}. ${lineOf(topic.title)}${after(i)}`,
      "",
      ...(about ? [`_${about}_`, ""] : []),
      ...(topic.summary ? [lineOf(topic.summary), ""] : []),
      ...(points.length > 0 ? [...points.map((point) => `- ${lineOf(point)}`), ""] : []),
      ...(topic.outcome ? [`**Outcome:** ${lineOf(topic.outcome)}`, ""] : []),
    ];
  });
}
