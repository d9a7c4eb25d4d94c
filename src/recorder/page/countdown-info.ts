/** A detected call that is about to be recorded, with the words of the chosen language. */
export type CountdownInfo = {
  seconds: number;
  app?: string;
  /** The application's short label. */
  short?: string;
  listenOnly?: boolean;
  /** Nobody has acknowledged the recording notice yet: the page asks for that first. */
  firstRun?: boolean;
  /** The shortcut that cancels, when the system gave it. */
  cancelKey?: string | null;
  lang?: string;
  copy?: Record<string, string>;
};
