/** What is shown at the top of the screen, in English, and for how long. The pill says it in its own language. */
export type Said = [words: string, ms: number];

export const UNCHANGED: Said = ["Couldn't rewrite that. Your text is unchanged", 3500];
const NOTHING: Said = ["Nothing to rewrite", 1800];
const NO_ANSWER: Said = ["Couldn't reach the model", 3500];

const SAY: Record<string, Said> = {
  untrusted: ["Allow Accessibility for Quorvane to rewrite your text", 6000],
  secure: ["Not in a password field", 2500],
  too_long: ["Too long. Select a part", 3500],
  no_key: ["DeepSeek key missing", 3500],
  limit: ["GPT usage limit reached. Try later, or change the engine in the menu, Writing", 6000],
  rejected: UNCHANGED,
  model: NO_ANSWER,
  timeout: NO_ANSWER,
};

/** Why nothing was rewritten. */
export const sayWhy = (why: string): Said => (Object.hasOwn(SAY, why) ? SAY[why]! : NOTHING);

/** Why the rewrite doesn't stand in the field. `copied`: it lies on the clipboard instead. */
export function sayUnwritten(why: string, copied: boolean, isSelection: boolean): Said {
  // The field may hold more than was rewritten: what stands around a selection, or what was typed since. Whoever
  // selects all to paste would lose that.
  const mayHoldMore = isSelection || why === "changed" || why === "timeout";
  if (copied && mayHoldMore) return ["Rewritten. It is on the clipboard: paste it", 7000];
  if (copied) return ["This field refused the change. The rewrite is copied: ⌘A, then ⌘V", 7000];
  if (why === "unchanged") return ["This field refused the change. Your text is unchanged", 7000];
  return ["Couldn't put it back. Nothing changed", 3500];
}
