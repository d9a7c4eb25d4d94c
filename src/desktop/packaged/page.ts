/*
 * Wraps one Electron page in the application's own page type. Calls go straight to the contents,
 * and its load and crash events come out again under the application's names. The result passes
 * through `silentOnceGone` with a second set of answers for when the contents are destroyed, so
 * each method in `page` may assume a living page.
 */
import type { WebContents } from "electron";
import { createEvents } from "../events.ts";
import type { DesktopPage, PageEvents, PdfOptions } from "../window.ts";
import { refused, silentOnceGone } from "./once-gone.ts";

/** One page of the installed application. */
export function pageOf(contents: WebContents): DesktopPage {
  const rules: ((address: string) => boolean)[] = [];
  contents.setWindowOpenHandler(() => ({ action: "deny" }));
  contents.on("will-navigate", (event) => {
    // With no rule added yet, `every` holds for the empty list and the page may go anywhere; each
    // `guard` can only narrow that.
    if (!rules.every((allows) => allows(event.url))) event.preventDefault();
  });

  const { on, emit } = createEvents<PageEvents>();
  contents.on("did-finish-load", () => emit("loaded"));
  contents.on("render-process-gone", (_event, gone) => emit("process gone", gone));

  const page: DesktopPage = {
    id: contents.id,
    send: (channel, ...args) => contents.send(channel, ...args),
    // "page" is the one channel that the bridge sends on, with the real channel as the first word
    // after it. That word comes from the page's side and may be of another type, hence `String`.
    onMessage: (run) =>
      void contents.ipc.on("page", (_event, channel, ...args) => run(String(channel), args)),
    run: (script) => contents.executeJavaScript(script, true),
    insertStyle: (css) => contents.insertCSS(css),
    removeStyle: (key) => contents.removeInsertedCSS(key),
    reload: () => contents.reload(),
    toPicture: async () => (await contents.capturePage()).toPNG(),
    toPdf: (options = {}) => contents.printToPDF(pdfSettings(options)),
    isDestroyed: () => false,
    address: () => contents.getURL(),
    guard: (allows) => void rules.push(allows),
    on,
  };
  return silentOnceGone(page, () => contents.isDestroyed(), {
    isDestroyed: () => true,
    address: () => "",
    run: refused,
    insertStyle: refused,
    removeStyle: refused,
    toPicture: refused,
    toPdf: refused,
  });
}

/**
 * `same` carries margins and scale through as they are. One of header and footer turns on both
 * places: with only a footer, the header becomes the empty span.
 */
const pdfSettings = ({ background, header, footer, ...same }: PdfOptions) => ({
  ...same,
  pageSize: "A4" as const,
  printBackground: background ?? false,
  displayHeaderFooter: header !== undefined || footer !== undefined,
  // The shell prints a line of its own where there is none.
  headerTemplate: header ?? "<span></span>",
  footerTemplate: footer ?? "<span></span>",
});
