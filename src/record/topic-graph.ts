import { listOf, recordOf, type Shaped, string } from "../base/shapes.ts";

/** How one meeting's items hang on the topics that all meetings share. By it the owner's vaults link their notes. */
export interface TopicGraph extends Shaped<typeof TOPIC_GRAPH> {}
export const TOPIC_GRAPH = recordOf({
  /** The meeting's own topics first, then those of its items. */
  topics: listOf(string),
  /** The topics of each item, in the order of the summary's own lists. */
  discussed: listOf(listOf(string)),
  decisions: listOf(listOf(string)),
  actions: listOf(listOf(string)),
  /** Topics that belong together; the first of each pair is one of the meeting's. */
  related: listOf(listOf(string)),
});
