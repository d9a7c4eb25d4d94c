import { cutText } from "../../base/cut-text.ts";
import { textOf } from "../../base/model-text.ts";

/** What the two requests share that give meetings their topics, one as tags and one as a graph. */

/** A topic: 2 to 40 letters, digits, spaces and hyphens. */
export const TOPIC = /^[\p{L}\p{N} -]{2,40}$/u;

/** A field of the minutes as a digest shows it. */
export const clipped = (value: unknown, most: number): string =>
  cutText(textOf(value).replace(/\s+/g, " "), most);

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The topics that the owner already uses, as data. */
export const quoted = (topics: readonly string[]): string =>
  topics.map((topic) => JSON.stringify(clipped(topic, 50))).join(", ");
