/*
 * Fills the places from the last to the first, so that each new secret has to win over those
 * already there.
 */
import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { loadGoogleSecret } from "./google-secret.ts";

test("the secret comes from the first place that holds one", (t) => {
  const home = tempFolder(t);
  const buildConfig = join(home, "build-config.json");
  const read = (env: NodeJS.ProcessEnv = {}) => Object.values(loadGoogleSecret({ env, home, buildConfig }));
  assert.deepEqual(read(), ["", "none"]);
  // `export`, the spaces, the quotes, the trailing comment and the CRLF must all stay out of the
  // secret.
  writeFileSync(
    join(home, ".quorvel-google-desktop.env"),
    "# keys\r\nOTHER=1\r\nexport GOOGLE_DESKTOP_CLIENT_SECRET = 'from home' # the desktop's\r\n",
  );
  assert.deepEqual(read(), ["from home", "home"]);
  writeFileSync(buildConfig, '{"googleDesktopClientSecret":" from build "}');
  // Two quotes around nothing clean down to an empty text, so the environment is passed over.
  assert.deepEqual(read({ GOOGLE_DESKTOP_CLIENT_SECRET: " '' " }), ["from build", "build"]);
  assert.deepEqual(read({ GOOGLE_DESKTOP_CLIENT_SECRET: ' "from env" ' }), ["from env", "env"]);
});
