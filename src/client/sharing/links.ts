import { SUPPORT_ADDRESS, WEBSITE } from "../hosts/build-settings.ts";

/** Where the legal pages speak of this application. */
const SECTION = "#kavo";

/** The maker's addresses that the window can open: it only names a key. */
export const LINKS = {
  privacy: `${WEBSITE}/privacy/${SECTION}`,
  terms: `${WEBSITE}/terms/${SECTION}`,
  website: `${WEBSITE}/`,
  download: `${WEBSITE}/download/`,
  support: `${WEBSITE}/support/`,
  email: `mailto:${SUPPORT_ADDRESS}`,
} as const;
