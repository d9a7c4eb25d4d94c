const PANES = ".main, .centre, .right, .side";

/** How far each pane is scrolled. After a drawing, a scroll to there was nobody's doing. */
export const standingOf = (root: Element): Map<Element, number> =>
  new Map([...root.querySelectorAll(PANES)].map((pane) => [pane, pane.scrollTop]));
