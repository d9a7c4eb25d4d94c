const PANES = ["main", "centre", "right", "side"];

/**
 * How far each pane is scrolled. After a drawing, a scroll to there was nobody's doing. One selector for all of them
 * would take milliseconds in a long list; a single class the browser finds at once.
 */
export const standingOf = (root: Element): Map<Element, number> =>
  new Map(
    PANES.flatMap((name) => [...root.getElementsByClassName(name)]).map((pane) => [pane, pane.scrollTop]),
  );
