/*
 * Turns key presses anywhere in the document into actions of the page. One listener hands events
 * to `keydown`, which tries Escape, Tab, shortcuts, the search field, Enter and the arrows in that
 * order. Each step answers whether it used the key, and only a true answer cancels the browser's
 * own effect. What is open is read afresh from the state, `ui` and the page at each press, so
 * nothing is remembered here between keys.
 */
import { openDialog } from "../menus/dialogs.ts";
import type { DropDowns } from "../menus/drop-downs.ts";
import type { SmallMenus } from "../menus/small-menus.ts";
import { focusOn, type Page } from "../page.ts";
import type { HomeSearch } from "../screens/home-search.ts";
import type { Sidebar } from "../screens/sidebar.ts";
import { hasShortcutModifier, shortcutKey } from "./physical-key.ts";
import { trapTab } from "./tab-trap.ts";

type Needs = {
  page: Page;
  search: HomeSearch;
  dropDowns: DropDowns;
  menus: SmallMenus;
  sidebar: Sidebar;
  closeSpeaker(): void;
  press(control: HTMLElement): void;
};

/** The keyboard alone reaches everything: shortcuts, Escape, and the arrows inside lists and menus. */
export function createKeys({ page, search, dropDowns, menus, sidebar, closeSpeaker, press }: Needs) {
  const { root, ui, state, send, render } = page;

  /** Closes the topmost thing that is open; answers whether there was one. */
  function closeTop(): boolean {
    const { otDraft, share, recap, settings, signOutAsk, recordNotice } = state() ?? {};
    // Only the first truthy entry is closed, so one Escape takes away one layer. With both `share`
    // and `ui.pick` set, the first press closes the share and leaves the pick for the next.
    const topmostFirst: [isOpen: unknown, close: () => void][] = [
      [otDraft, () => send("commit:draft:close", { id: otDraft!.id })],
      [share, () => send("share:close")],
      [recap, () => send("recap:close")],
      [ui.delMeet, () => forget("delMeet")],
      [ui.spk, closeSpeaker],
      [ui.ctxMenu, () => menus.close({ refocus: true })],
      [ui.cardMenu, () => forget("cardMenu")],
      [ui.pick, closePick],
      [ui.pop, search.close],
      // While the account is being deleted the question stays, and so does all that lies below it.
      [settings?.deleteAccount, () => settings!.deleteAccount!.working || send("account:delete:cancel")],
      [signOutAsk, () => send("signout:cancel")],
      [recordNotice, () => send("notice:close")],
    ];
    const top = topmostFirst.find(([isOpen]) => isOpen);
    top?.[1]();
    // True even if the close did nothing, as while `working` is set: Escape is then used up and
    // nothing lower closes.
    return Boolean(top);
  }

  function forget(open: "delMeet" | "cardMenu"): void {
    ui[open] = null;
    render();
  }

  function closePick(): void {
    ui.pop = false;
    search.clearPick();
  }

  function closeDropDown(): boolean {
    // The summary gets the focus while its menu is still open, because `top()` finds open menus
    // only.
    focusOn(dropDowns.top()?.querySelector("summary"));
    return dropDowns.close();
  }

  function shortcut(event: KeyboardEvent): boolean {
    const now = state();
    if (openDialog(root)) return false;
    if (!hasShortcutModifier(event, ui.os) || event.altKey || event.shiftKey) return false;
    if (!now?.signedIn || now.view === "signin" || now.view === "onboarding") return false;
    // `shortcutKey` keeps any ASCII character, so a German layout gives "#" for the key whose code
    // is `Backslash`. That is why the sidebar's shortcut also compares `event.code`.
    const key = shortcutKey(event);
    if (key === "k") {
      if (now.view === "home") search.focus();
      else {
        ui.tab = "meetings";
        send("nav", { view: "home", id: "meetings" });
      }
    } else if (key === ",") send("nav", { view: "settings" });
    else if (key === "\\" || event.code === "Backslash") sidebar.toggle();
    else return false;
    return true;
  }

  function enter(target: HTMLElement): boolean {
    // In a text of several lines Enter begins the next one.
    if (!target.matches("[data-f]:not(textarea)")) return false;
    const primary = target
      .closest("[data-scope]")
      ?.querySelector<HTMLElement>("[data-primary]:not(:disabled)");
    if (primary) press(primary);
    // Without an enabled primary control the answer is false, and Enter keeps its usual effect.
    return Boolean(primary);
  }

  /** Moves the keyboard along a row of controls. `wraps`: after the last comes the first. */
  function walk(all: HTMLElement[], from: Element, key: string, { wraps }: { wraps: boolean }): boolean {
    const here = all.indexOf(from as HTMLElement);
    const last = all.length - 1;
    const places: Record<string, number> = { ArrowDown: here + 1, ArrowUp: here - 1, Home: 0, End: last };
    let place = places[key];
    if (place === undefined || last < 0) return false;
    // When the focus is in the menu but on no entry, `here` is -1 and ArrowUp gives -2. Of five
    // entries that would wrap to index 3, so the last one, 4, is set by hand. ArrowDown gives 0
    // and needs no help.
    if (wraps && here < 0 && key === "ArrowUp") place = last;
    // From the last of five, ArrowDown gives 5: wrapped it becomes 0, clamped it stays 4.
    const target = wraps ? all[(place + all.length) % all.length] : all[Math.min(last, Math.max(0, place))];
    target?.focus({ preventScroll: false });
    return true;
  }

  function keydown(event: KeyboardEvent): boolean {
    const target = event.target as HTMLElement;
    const { key } = event;
    // Shift is left out on purpose, since the search field and Enter are still served with it; the
    // arrows further down refuse it.
    const isPlain = !event.altKey && !event.ctrlKey && !event.metaKey;
    // During composition, keys such as Enter and Escape belong to the input method.
    if (event.isComposing) return false;
    if (key === "Escape") return closeDropDown() || closeTop();
    if (key === "Tab") {
      const box = openDialog(root) ?? root.querySelector(".ctxmenu") ?? dropDowns.top() ?? null;
      return trapTab(event, box, document.activeElement);
    }
    if (shortcut(event)) return true;
    if (!isPlain || !root.contains(target)) return false;
    // The search field comes before the general Enter step, which would otherwise take its Enter;
    // keys it declines go on below.
    if (target.matches('[data-scope="search"] [data-f="query"]') && search.key(key, press)) return true;
    if (key === "Enter") return enter(target);
    if (event.shiftKey) return false;
    if (target.matches(".settings .shead"))
      return walk([...root.querySelectorAll<HTMLElement>(".settings .shead")], target, key, { wraps: false });
    const menu = target.closest(".ctxmenu");
    const isArrow = key === "ArrowDown" || key === "ArrowUp";
    return Boolean(
      menu &&
        isArrow &&
        walk([...menu.querySelectorAll<HTMLElement>(".xitem")], target, key, { wraps: true }),
    );
  }

  return {
    install(): void {
      document.addEventListener("keydown", (event) => {
        if (!event.defaultPrevented && keydown(event)) event.preventDefault();
      });
    },
  };
}
