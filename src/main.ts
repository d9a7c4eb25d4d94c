import { join } from "node:path";
import { createChromiumDesktop } from "./desktop/index.ts";
import { appFolder } from "./platform/index.ts";
import { startApplication, startFailed } from "./startup/index.ts";

const folder = appFolder();
const pages = join(folder, "dist/pages");
const desktop = createChromiumDesktop({ appFolder: folder, pages });
try {
  startApplication({ desktop, pages });
} catch (error) {
  startFailed(desktop, error);
}
