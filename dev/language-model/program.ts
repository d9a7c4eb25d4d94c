import { programOf } from "../build/program-of.ts";

/** The stand-in for the owner's language model. */
export const languageModel = () => programOf(new URL("pi.ts", import.meta.url));
/** The stand-in for the other command line that rewrites drafts. */
export const codex = () => programOf(new URL("codex.ts", import.meta.url));
