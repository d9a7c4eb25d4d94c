import { language } from "../app/index.ts";
import { createTurns } from "../base/turns.ts";
import type { Desktop, DesktopWindow } from "../desktop/index.ts";

type AppWindowNeeds = {
  windows: Desktop["windows"];
  /** The product's name, as people read it. */
  title: string;
  /** The bridge script and the page, as the build lays them out. */
  bridge: string;
  htmlPath: string;
  platform?: string;
  /** The language of this moment; a later one reaches the page with its state. */
  lang: unknown;
};

/**
 * macOS hides the window buttons in full screen, and with them goes the room that the page keeps for them: above the
 * sidebar, and in Arabic, where the sidebar stands on the other side, above the main column.
 */
const FULLSCREEN_CSS = `
#app[data-os="mac"] .side { padding-top: 18px !important; }
#app[data-os="mac"] [dir="rtl"] .main { margin-top: 0 !important; height: 100% !important; }
`;

/** Makes the application's own window: hidden until it is drawn, and with no way out of its page but the bridge. */
export function createAppWindow(needs: AppWindowNeeds): DesktopWindow {
  const { bridge, lang, platform = process.platform } = needs;
  const isMac = platform === "darwin";
  const window = needs.windows.create({
    width: 1280,
    height: 820,
    minWidth: 820,
    minHeight: 560,
    hidden: true,
    title: needs.title,
    background: "#FAFAF8",
    ...(isMac ? { insetTitleBar: { buttons: { x: 18, y: 18 } } } : {}),
    page: {
      bridge,
      sandboxed: true,
      arguments: lang === "ar" || lang === "en" ? [language.arg(lang)] : [],
    },
  });
  window.excludeFromCapture(true);
  window.page.guard((address) => address.startsWith("file:"));
  window.on("first paint", () => window.show());
  if (isMac) fullScreenBands(window);
  else window.setMenuBarVisible(false);
  // A page that could not be read stays hidden until the window's owner reloads it.
  void window.load(needs.htmlPath).catch(() => {});
  return window;
}

/** Keeps the full-screen sheet in the page exactly while the window is in full screen. */
function fullScreenBands(window: DesktopWindow): void {
  // One change after the other: leaving quickly must find the sheet that entering is still putting in.
  const inTurn = createTurns();
  let sheet: string | null = null;

  async function follow(): Promise<void> {
    if (window.isDestroyed()) return;
    if (window.isFullScreen()) sheet ??= await window.page.insertStyle(FULLSCREEN_CSS);
    else if (sheet !== null) {
      const key = sheet;
      sheet = null;
      await window.page.removeStyle(key);
    }
  }
  // The window may go away in the middle of a change.
  const change = (work: () => Promise<void>) => void inTurn(work).catch(() => {});

  window.on("full screen", () => change(follow));
  window.page.on("loaded", () =>
    change(() => {
      // A reload drops what was put into the page.
      sheet = null;
      return follow();
    }),
  );
}
