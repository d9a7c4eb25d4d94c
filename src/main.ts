import { join } from "node:path";
import { createChromiumDesktop } from "./desktop/index.ts";
import { appFolder } from "./platform/index.ts";
import { startApplication } from "./startup/index.ts";

const folder = appFolder();
const pages = join(folder, "dist/pages");
startApplication({ desktop: createChromiumDesktop({ appFolder: folder, pages }), pages });
