/*
 * Keeps the one small menu in `ui.ctxMenu` and lets `render` draw it from there. Opening and
 * closing only change that field and draw; `afterDrawing` then measures the drawn menu, places it
 * inside the window and gives it the keyboard. The listeners of `install` open it on a right click
 * and close it when the person turns elsewhere.
 */
import type { SmallMenu } from "../../state/window-ui.ts";
import { byData, closestTo, focusOn, type Page } from "../page.ts";

/** A menu keeps this far from the window's edges. */
const EDGE_PX = 8;

export type SmallMenus = ReturnType<typeof createSmallMenus>;

/** The small menu at the pointer or at a button: one at a time, gone with the next click, scroll or Escape. */
export function createSmallMenus({ root, ui, state, render }: Page) {
  /** `refocus`: the keyboard goes back to the button that opened the menu. */
  function close({ refocus = false } = {}): void {
    const menu = ui.ctxMenu;
    // Scrolling calls this constantly, so without a menu it must not draw.
    if (!menu) return;
    ui.ctxMenu = null;
    render();
    if (!refocus || !("shared" in menu)) return;
    focusOn(byData(root, "share-row", menu.id)?.querySelector('[data-a="share:menu"]'));
  }

  /** What a right click opens a menu for, if anything. */
  function menuAt(target: Element, x: number, y: number): SmallMenu | null {
    // The order decides where these elements are nested: a shared row wins over a `data-dm` line,
    // and that over a `data-del` row.
    const shared = target.closest<HTMLElement>("[data-share-row]");
    if (shared) {
      const { shareRow = "", shareFiled = "" } = shared.dataset;
      return { id: shareRow, shared: true, filedOrgId: shareFiled, x, y };
    }
    const line = target.closest<HTMLElement>("[data-dm]");
    if (line) return { id: "dm", dm: JSON.parse(line.dataset.dm!), x, y };
    const row = target.closest<HTMLElement>("[data-del]");
    if (!row) return null;
    const { del = "", delTitle = "", delAt = "" } = row.dataset;
    return { id: del, title: delTitle, startedAt: delAt, x, y };
  }

  return {
    close,
    open(menu: SmallMenu): void {
      ui.ctxMenu = menu;
      render();
    },
    afterDrawing(): void {
      const menu = root.querySelector<HTMLElement>(".ctxmenu");
      if (!menu) return;
      const { width, height } = menu.getBoundingClientRect();
      const [x, y] = [Number(menu.dataset.x) || 0, Number(menu.dataset.y) || 0];
      const above = ui.ctxMenu?.above ?? 0;
      // In a window 800 wide, a menu 200 wide asked for at 700 lands at 592 and ends 8 short of
      // the edge. If it is wider than the window, the left limit wins.
      const within = (at: number, most: number) => `${Math.max(EDGE_PX, Math.min(at, most - EDGE_PX))}px`;
      menu.style.left = within(x, innerWidth - width);
      // `above` is the line the menu may end on when it doesn't fit below. Menus from `menuAt`
      // have none, so 0 rules this out and they are pushed up instead.
      const isAbove = y + height > innerHeight - EDGE_PX && above - height >= EDGE_PX;
      menu.style.top = within(isAbove ? above - height : y, innerHeight - height);
      // A redraw must not throw the keyboard back to the first button.
      if (!menu.contains(document.activeElement)) focusOn(menu.querySelector("button"));
    },
    install(): void {
      document.addEventListener("contextmenu", (event) => {
        const target = event.target as Element;
        if (!state()?.signedIn || !root.contains(target) || target.closest("[inert]")) return;
        const menu = menuAt(target, event.clientX, event.clientY);
        if (!menu) return;
        event.preventDefault();
        ui.ctxMenu = menu;
        render();
      });
      document.addEventListener(
        "click",
        ({ target }) => {
          if (ui.ctxMenu && !closestTo(target, ".ctxmenu")) close();
        },
        true,
      );
      // Scroll events of inner elements don't bubble; only the capture phase brings them to the
      // document.
      document.addEventListener(
        "scroll",
        ({ target }) => {
          if (!closestTo(target, ".ctxmenu")) close();
        },
        true,
      );
      addEventListener("blur", () => close());
    },
  };
}
