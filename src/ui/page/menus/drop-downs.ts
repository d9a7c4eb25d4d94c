import { focusOn } from "../page.ts";

export type DropDowns = ReturnType<typeof createDropDowns>;

/** The menus that drop from their button: one at a time, gone with a choice, with Escape or with a click elsewhere. */
export function createDropDowns(root: Element) {
  const open = () => [...root.querySelectorAll<HTMLDetailsElement>("details.xmenu[open]")];

  /** Closes all menus but the one around this node; answers whether one was open. */
  function close(around?: Node): boolean {
    const others = open().filter((menu) => !around || !menu.contains(around));
    for (const menu of others) {
      // The chosen entry is hidden with its menu, and would take the keyboard along.
      if (menu.contains(document.activeElement)) focusOn(menu.querySelector("summary"));
      menu.open = false;
    }
    return others.length > 0;
  }

  return {
    close,
    top: (): HTMLDetailsElement | undefined => open().at(-1),
    install: () => document.addEventListener("click", ({ target }) => void close(target as Node)),
  };
}
