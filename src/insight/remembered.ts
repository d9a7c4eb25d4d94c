/** What each remembered reading does when a page is turned. */
const turns: (() => void)[] = [];

/**
 * A pure reading of one text that keeps its answers: each pass over a meeting meets the lines of the passes before.
 * What wasn't met since the page was turned last is forgotten at the next turn, or when there are too many.
 */
export function remembered<Answer>(read: (text: string) => Answer, most = 10_000): (text: string) => Answer {
  let recent = new Map<string, Answer>();
  let older = new Map<string, Answer>();
  const turn = () => {
    older = recent;
    recent = new Map();
  };
  turns.push(turn);
  return (text) => {
    const known = recent.get(text);
    if (known !== undefined) return known;
    const answer = older.get(text) ?? read(text);
    if (recent.size >= most) turn();
    recent.set(text, answer);
    return answer;
  };
}

/** At the start of a pass: a meeting that is over doesn't stay in memory. */
export function turnPage(): void {
  for (const turn of turns) turn();
}

/** After the last pass over a meeting. */
export function forgetTexts(): void {
  turnPage();
  turnPage();
}
