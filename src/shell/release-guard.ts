class NoModel extends Error {
  readonly why = "model";
}

/** The summarizer of a release only refuses: there the server writes the minutes, and no model of this computer reads them. */
export async function noLocalModel(): Promise<string> {
  throw new NoModel("No local model in this build: Kavo writes the minutes.");
}

/** Only the owner's own setup may rewrite on this computer; elsewhere the typed text stays as it is. */
export function localRewriteAllowed(ownerSetup: unknown): true {
  if (ownerSetup === true) return true;
  throw new NoModel("Sign in to Kavo to rewrite.");
}
