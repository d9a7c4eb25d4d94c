/** The application bundle of macOS that a program runs from; null for one that runs from none. */
export const appBundleOf = (execPath: string): string | null =>
  /^.*?\.app(?=\/|$)/s.exec(execPath)?.[0] ?? null;
