/**
 * Keeps the answers of a function that reads a text: each pass over a meeting reads the lines of all passes before.
 * Answers are forgotten once thousands of other texts were read. The lines of a long meeting take some 4 MB in all.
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
