import { COMMON } from "./common.ts";
import type { Language } from "./language.ts";

/** The personal space has no name of its own: the account calls it by an English word. */
export const organisationName = (org: { name: string; kind?: string }, lang: Language): string =>
  org.kind === "personal" ? COMMON.personal[lang] : org.name;
