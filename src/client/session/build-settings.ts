/**
 * What the maker sets for a build. The server is one, reachable under two names: installed copies go on calling
 * the legacy one. Names under .example belong to nobody, so a build that was not set up reaches no stranger.
 */
export const HOST_PAIRS = [
  { env: "production", preferred: "api.quorvane.example", legacy: "app.quorvane.example" },
  { env: "stage", preferred: "api.stage.quorvane.example", legacy: "app.stage.quorvane.example" },
] as const;

/** The desktop client that Google knows this application as. */
export const GOOGLE_CLIENT_ID = "quorvane-desktop.apps.example";
