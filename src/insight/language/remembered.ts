/**
 * A pure reading of one text that keeps its answers: each pass over a meeting meets the lines of the passes before. What
 * wasn't met among the last `most` texts is forgotten. The lines of a long meeting take some 4 MB in all.
 */
export function remembered<Answer>(read: (text: string) => Answer, most = 5000): (text: string) => Answer {
  let recent = new Map<string, Answer>();
  let older = new Map<string, Answer>();
  return (text) => {
    const known = recent.get(text);
    if (known !== undefined) return known;
    const answer = older.get(text) ?? read(text);
    if (recent.size >= most) {
      older = recent;
      recent = new Map();
    }
    recent.set(text, answer);
    return answer;
  };
}
