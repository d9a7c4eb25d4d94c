/**
 * A pure reading of one text that keeps its latest answers: each pass over a meeting meets the lines of the passes
 * before. Twice `most` answers are kept at the longest.
 */
export function remembered<Answer>(read: (text: string) => Answer, most = 10_000): (text: string) => Answer {
  let recent = new Map<string, Answer>();
  let older = new Map<string, Answer>();
  return (text) => {
    const known = recent.get(text);
    if (known !== undefined) return known;
    const answer = older.get(text) ?? read(text);
    if (recent.size >= most) [older, recent] = [recent, new Map()];
    recent.set(text, answer);
    return answer;
  };
}
