/** The maker's pages. Names under .example belong to nobody, so a build that was not set up leads to no stranger. */
const WEBSITE = "https://quorvane.example";
/** Where the legal pages speak of this application. */
const SECTION = "#kavo";

/** All addresses that the window can open: it only names a key. */
export const LINKS = {
  privacy: `${WEBSITE}/privacy/${SECTION}`,
  terms: `${WEBSITE}/terms/${SECTION}`,
  website: `${WEBSITE}/`,
  download: `${WEBSITE}/download/`,
  support: `${WEBSITE}/support/`,
  email: "mailto:support@quorvane.example",
} as const;
