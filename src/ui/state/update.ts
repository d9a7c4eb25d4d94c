import type { Language } from "../../words/language.ts";

/** The card that offers a newer version. */
export type UpdateView = {
  /** "idle" shows only where the server refuses this version and nothing newer is known yet. */
  phase: "idle" | "available" | "downloading" | "installing" | "busy" | "failed";
  /** The server refuses this version. */
  required: boolean;
  version: string | null;
  /** What is new, line by line. */
  notes: Record<Language, string[]>;
  canUpdate: boolean;
  /** Percent, while it downloads. */
  progress: number | null;
  error: string | null;
};

export type UpdateActions = { "update:start": undefined; "update:later": undefined };
