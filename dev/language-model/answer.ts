import { liveAnswer, liveTaskOf } from "./live-cards.ts";
import { draftIn, tidied } from "./plain-rules.ts";
import { type MeetingFacts, readMeeting } from "./rules.ts";
import { digestsIn, graphFor, tagsFor } from "./topics.ts";

/** Answers as the language model would, by what the system text asks for. */
export function answerTo(system: string, prompt: string): string {
  const draft = draftIn(prompt);
  if (draft !== undefined) return tidied(draft);
  const task = liveTaskOf(prompt);
  if (task && system.includes("TASK detect")) return JSON.stringify(liveAnswer(task, prompt));
  const asks = (key: string) => system.includes(`"${key}"`);
  const digests = digestsIn(prompt);
  if (digests) return JSON.stringify(asks("related") ? graphFor(digests) : tagsFor(digests));
  if (asks("scores")) return JSON.stringify({ scores: scoresFor(prompt) });
  if (!asks("loose") && !asks("actionItems")) return /json/i.test(system) ? "{}" : prompt;

  const date = prompt.match(/^Meeting date: \p{L}+, (\w+ \d+, \d+)/u)?.[1];
  const transcript = prompt.split(/^TRANSCRIPT.*:\n/m)[1] ?? prompt;
  const facts = readMeeting(transcript, date ? new Date(date) : new Date());
  return JSON.stringify(asks("actionItems") ? minutesOf(facts) : followupsOf(facts), null, 2);
}

/** Every candidate is welcome. */
function scoresFor(prompt: string): Record<string, number> {
  const ids = [...prompt.matchAll(/"id":\s*"([a-z]\d+)"/g)].map((match) => match[1]);
  return Object.fromEntries(ids.map((id) => [id, 0.8]));
}

function followupsOf({ questions }: MeetingFacts) {
  return { ask: questions.map(({ text, at }) => ({ q: text, why: "", at: at ?? "", ref: "" })) };
}

const WORDS = {
  en: { about: "The meeting was about", decided: "Decided:", next: "Next:", open: "Still open:" },
  ar: { about: "كان الاجتماع عن", decided: "القرارات:", next: "الخطوات التالية:", open: "ما زال مفتوحًا:" },
};

export function minutesOf({ lang, topics, decisions, tasks, questions, tags }: MeetingFacts) {
  const words = WORDS[lang];
  const titles = topics.map(({ title }) => title).join(lang === "ar" ? "، " : ", ");
  const paragraph = (lead: string, texts: string[]) =>
    texts.length > 0 ? [`${lead} ${texts.join(" ")}`] : [];
  const texts = { decided: decisions.map(({ text }) => text), open: questions.map(({ text }) => text) };
  return {
    title: topics[0]?.title ?? "",
    topic: titles,
    summary: [
      ...paragraph(words.about, titles ? [`${titles}.`] : []),
      ...paragraph(words.decided, texts.decided),
      ...paragraph(
        words.next,
        tasks.map(({ owner, task }) => `${owner ? `${owner}: ` : ""}${task}.`),
      ),
      ...paragraph(words.open, texts.open),
    ].join("\n\n"),
    topics: topics.map(({ title, at, said, decisions: decided }) => ({
      title,
      summary: said.slice(0, 2).join(" "),
      points: said.slice(2).filter((text) => !decided.includes(text)),
      speakers: [],
      outcome: decided.join(" "),
      start: at,
    })),
    attendees: [...new Set(tasks.flatMap(({ owner }) => owner ?? []))],
    decisions: texts.decided,
    actionItems: tasks,
    risks: texts.open,
    tags,
  };
}
