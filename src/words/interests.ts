import { entryOf } from "../base/entry-of.ts";
import type { Language } from "./language.ts";

/** What people work on. But for the last, these are also the points of view from which follow-ups are picked. */
export const INTEREST_NAMES = {
  product: { en: "Product", ar: "المنتج" },
  finance: { en: "Finance", ar: "المالية" },
  accounting: { en: "Accounting", ar: "المحاسبة" },
  development: { en: "Development", ar: "التطوير" },
  design: { en: "Design", ar: "التصميم" },
  business_development: { en: "Business development", ar: "تطوير الأعمال" },
  other: { en: "Something else", ar: "مجال آخر" },
};

/** Empty for an interest that only a newer server knows. */
export const interestName = (key: string, lang: Language): string =>
  entryOf(INTEREST_NAMES, key)?.[lang] ?? "";
