import { existsSync } from "node:fs";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import { appFile } from "./app-files.ts";
import type { TrayDress } from "./platform.ts";

/**
 * The tray of macOS and Linux: a menu bar icon with a title beside it. The mark stands for the brand's letter, which then
 * leaves the title.
 */
export function menuBarTray(appFolder: string): TrayDress {
  let hasMark = false;
  return {
    icon() {
      const file = appFile("trayTemplate", appFolder);
      hasMark = existsSync(file);
      return hasMark ? { file } : {};
    },
    setTitle(tray, text) {
      const brand = readJson(appFile("brand", appFolder));
      const letter = isRecord(brand) && typeof brand.tray === "string" ? brand.tray : "";
      tray.setTitle(hasMark && letter ? text.replaceAll(letter, "").trim() : text);
    },
  };
}
