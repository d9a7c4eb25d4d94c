import { join } from "node:path";
import type { PageOptions } from "../desktop/index.ts";

/** Where the built pages lie. The small windows share a bridge script. */
export type PageFiles = {
  folder: string;
  bridge: string;
  recorder: string;
  notice: string;
  countdown: string;
  meeting: string;
  app: { bridge: string; page: string; styleSheet: string };
};

/** Sound and timers of these pages go on while nobody sees them; they reach nothing but their bridge. */
export function pageOptions(pages: PageFiles): PageOptions {
  return { bridge: pages.bridge, throttled: false, autoplay: true };
}

/** The pages as the build lays them out. */
export const pageFilesIn = (folder: string): PageFiles => ({
  folder,
  bridge: join(folder, "ui/small-windows-bridge.js"),
  recorder: join(folder, "recorder/recorder.html"),
  notice: join(folder, "shell/notice.html"),
  countdown: join(folder, "shell/countdown.html"),
  meeting: join(folder, "shell/meeting.html"),
  app: {
    bridge: join(folder, "ui/window-bridge.js"),
    page: join(folder, "ui/window.html"),
    styleSheet: join(folder, "ui/window.css"),
  },
});
