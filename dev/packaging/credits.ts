import { readFileSync } from "node:fs";
import { join } from "node:path";
import { esc } from "../../src/base/escape-html.ts";

const MADE_BY_OTHERS = {
  "The typeface Cairo": "@fontsource/cairo/LICENSE",
  "The speech server, whisper.cpp": "nodejs-whisper/cpp/whisper.cpp/LICENSE",
};

/** The licences that have to come with what they are for. The About panel of macOS shows a file of this form. */
export function creditsHtml(root: string): string {
  const parts = Object.entries(MADE_BY_OTHERS).map(([name, file]) => {
    const licence = readFileSync(join(root, "node_modules", file), "utf8").trim();
    return `<h4>${esc(name)}</h4>\n<p style="white-space: pre-line">${esc(licence)}</p>\n`;
  });
  return `<!doctype html>\n<meta charset="utf-8">\n<body style="font: 11px system-ui">\n${parts.join("")}`;
}
