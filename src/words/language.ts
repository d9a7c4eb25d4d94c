/** The two languages of the interface. */
export type Language = "en" | "ar";

/** One text in both languages. */
export type Bilingual = { readonly en: string; readonly ar: string };

/** One language of a table of texts. Anything but "ar" reads English, as everywhere in the interface. */
export function inLanguage<Key extends string>(
  table: Readonly<Record<Key, Bilingual>>,
  lang: Language = "en",
): Record<Key, string> {
  const side = lang === "ar" ? "ar" : "en";
  const texts = Object.entries<Bilingual>(table).map(([key, text]) => [key, text[side]]);
  return Object.fromEntries(texts) as Record<Key, string>;
}
