/** The longest description of a writing style, in UTF-16 units, as the server counts. */
export const TONE_MAX = 1500;

/** How a person describes the way they write. In English: the common table has the Arabic. */
export const TONE_COPY = {
  title: "Your writing style",
  sub: "Describe how you write. Rewritten text will follow this style.",
  placeholder: "e.g. Concise and courteous; formal Arabic with clients, clear English with colleagues.",
  note: "Default: a clear, professional tone",
  save: "Save",
  reset: "Reset to default",
  max: TONE_MAX,
} as const;

/** A rough message and what becomes of it, the same in either language of the window. */
export const DEMO = {
  rough: "أهل وين الناس؟ ابي التقرير بكره",
  fixed: "مرحبًا، هل من مستجدات؟ أرجو تزويدي بالتقرير غدًا. شكرًا.",
} as const;

/** How much of the room is used: 123 / 1,500. */
export function counter(text?: unknown, max: number = TONE_MAX): string {
  const grouped = (count: number) => count.toLocaleString("en-US");
  return `${grouped(String(text ?? "").length)} / ${grouped(max)}`;
}
