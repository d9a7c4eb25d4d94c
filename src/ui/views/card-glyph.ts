import type { Icon } from "../../cards/card-shape.ts";
import { type IconName, type IconSize, icon } from "../icons.ts";

const GLYPHS: Readonly<Record<Icon, IconName>> = {
  question: "question",
  idea: "bulb",
  check: "check",
  alert: "warning",
  history: "history",
  link: "link",
  flag: "flag",
  decision: "scales",
  task: "box",
  quote: "quote",
  clock: "clock",
  person: "person",
  number: "hash",
  calendar: "calendar",
  info: "info",
  thumb_up: "thumbUp",
  thumb_down: "thumbDown",
  copy: "copy",
  open: "open",
  close: "close",
};

/** The icon that a server card names. */
export const glyph = (name: Icon, cls = "", size: IconSize = 16): string => icon(GLYPHS[name], size, cls);
