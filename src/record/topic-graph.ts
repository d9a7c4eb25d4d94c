/** How one meeting's items hang on the topics that all meetings share. By it the owner's vaults link their notes. */
export type TopicGraph = {
  /** The meeting's own topics first, then those of its items. */
  topics: string[];
  /** The topics of each item, in the order of the summary's own lists. */
  discussed: string[][];
  decisions: string[][];
  actions: string[][];
  /** Topics that belong together; the first of each pair is one of the meeting's. */
  related: [string, string][];
};
