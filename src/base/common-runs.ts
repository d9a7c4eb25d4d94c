/** A run of lines that two texts have in common: where it begins in either, how long it is, and the run before it. */
export type Run = { one: number; other: number; length: number; earlier: Run | undefined };

/** Lines that went or came, beyond which it would take too long to find out where each belongs. */
const MOST = 500;

/**
 * What stays when the fewest lines go and come between two texts, by Myers' algorithm: it goes as far as it can with no
 * such line, then with one, with two, and so on, until it is at the end of both. Nothing where that takes more than `MOST`.
 */
export function commonRuns(one: string[], other: string[]): Run[] {
  /** How far in `one` it has come, by how many more lines have gone than come. */
  const reached = new Map<number, { at: number; runs: Run | undefined }>();
  for (let steps = 0; steps <= MOST; steps++)
    for (let gone = -steps; gone <= steps; gone += 2) {
      const [lineGoes, lineComes] = [reached.get(gone - 1), reached.get(gone + 1)];
      const goes = lineGoes !== undefined && lineGoes.at >= (lineComes?.at ?? 0);
      const start = goes ? lineGoes.at + 1 : (lineComes?.at ?? 0);
      let at = start;
      while (at < one.length && at - gone < other.length && one[at] === other[at - gone]) at++;
      const earlier = (goes ? lineGoes : lineComes)?.runs;
      const runs = at > start ? { one: start, other: start - gone, length: at - start, earlier } : earlier;
      if (at >= one.length && at - gone >= other.length) return listOf(runs);
      reached.set(gone, { at, runs });
    }
  return [];
}

const listOf = (last: Run | undefined): Run[] => (last ? [...listOf(last.earlier), last] : []);
