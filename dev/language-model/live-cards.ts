import { consequential, ownerless } from "../../src/insight/language/cues.ts";
import { contradiction } from "../../src/insight/language/number-conflict.ts";
import { onTopic } from "../../src/insight/language/topic-words.ts";

/** Stands in for the model of the live cards: it notices other numbers and tasks left to nobody, and finds them worth showing. */

type Task = "detect" | "verify";

/** Both requests share their system text; only the one after the transcript says what is asked. */
export const liveTaskOf = (prompt: string): Task | undefined =>
  [...prompt.matchAll(/^TASK (detect|verify)$/gm)].at(-1)?.[1] as Task | undefined;

export const liveAnswer = (task: Task, prompt: string): object =>
  task === "detect"
    ? { decisions: [], opportunities: noticed(prompt), pending: pending(prompt) }
    : facts(prompt);

const isArabic = (text: string) => /[\u0600-\u06FF]/.test(text);

/** A record or a transcript line by what stands in its brackets. */
const lineOf = (prompt: string, mark: string): string =>
  prompt
    .split("\n")
    .find((line) => line.startsWith(`[${mark}] `))
    ?.slice(mark.length + 3) ?? "";

const recordOf = (prompt: string, id: string): string =>
  lineOf(prompt, id)
    .replace(/^\w+(?: \([^)]*\))?: /, "")
    .replace(/ — .*$/, "");

function noticed(prompt: string): object[] {
  const marked = (marks: RegExp) => [...prompt.matchAll(marks)].map(([, mark = ""]) => mark);
  const lines = marked(/^\[(\d+:\d\d)\] /gm);
  const records = marked(/^\[(m\d+\.[dt]\d+)\] /gm).map((id) => ({ id, text: recordOf(prompt, id) }));
  const newFrom = /^NEW from (\S+)$/m.exec(prompt)?.[1] ?? "";
  return lines.slice(lines.indexOf(newFrom)).flatMap((at): object[] => {
    const line = lineOf(prompt, at);
    const common = { at, ev: [], impact: "high", dec: null };
    const other = records.find(({ text }) => onTopic(text, line) > 0 && contradiction(text, line).conflict);
    if (other) {
      const said = contradiction(other.text, line).said.join(", ");
      const text = isArabic(line)
        ? `ذُكر الآن ${said}، والمحضر السابق يقول: ${other.text}`
        : `${said} was said now, but the record says: ${other.text}`;
      return [{ kind: "question", type: "conflict", text, rec: other.id, owner: "na", ...common }];
    }
    if (!ownerless(line) || !consequential(line)) return [];
    const text = isArabic(line) ? `من يتولى هذه المهمة؟ ${line}` : `Who takes this? ${line}`;
    return [{ kind: "followup", type: "task-gap", text, rec: null, owner: "none", ...common }];
  });
}

function pending(prompt: string): object[] {
  const held = prompt.split("\nPENDING\n")[1]?.split("\n\n")[0] ?? "";
  return [...held.matchAll(/^\[(p\d+)\] \w+ @(\S+):/gm)].map(([, id, at]) => ({ id, status: "keep", at }));
}

function facts(prompt: string): object {
  const candidate = JSON.parse(/^CANDIDATE (.*)$/m.exec(prompt)?.[1] ?? "{}");
  const quote = (text: string) => text.split(/\s+/).slice(0, 12).join(" ");
  const isConflict = candidate.type === "numeric" || candidate.type === "historical";
  return {
    same: candidate.rec !== null,
    said: quote(lineOf(prompt, candidate.at)),
    rec: candidate.rec ? quote(recordOf(prompt, candidate.rec)) : "",
    differs: isConflict,
    purpose: false,
    settled: false,
    owner: null,
    conseq: true,
    near: false,
    worth: true,
  };
}
