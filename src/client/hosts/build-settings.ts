/**
 * What the maker sets for a build. The server is one, reachable under two names: installed copies go on calling
 * the legacy one. Names under .example belong to nobody, so a build that was not set up reaches no stranger. In a release
 * `config/build-settings.ts`, which no commit holds, takes this file's place.
 */
export const HOST_PAIRS = [
  { env: "production", preferred: "api.quorvane.example", legacy: "app.quorvane.example" },
  { env: "stage", preferred: "api.stage.quorvane.example", legacy: "app.stage.quorvane.example" },
] as const;

export const WEBSITE = "https://quorvane.example";
export const SUPPORT_ADDRESS = "support@quorvane.example";

/** The hosts that a newer version may be downloaded from, beside the production server's two names. */
export const DOWNLOAD_HOSTS: readonly string[] = [
  "quorvane.example",
  "www.quorvane.example",
  "downloads.quorvane.example",
];

/**
 * The subject of the certificate that the Windows installer is signed with, as Windows prints it. While it is empty,
 * no installer can be told from a stranger's, and Windows computers are led to the download page instead.
 */
export const WIN_PUBLISHER = "";

/** The desktop client that Google knows this application as. */
export const GOOGLE_CLIENT_ID = "quorvane-desktop.apps.example";
