import type { MenuItem } from "../desktop/index.ts";

/**
 * The menu bar of macOS. Left to itself the system would name the application by its full name, which the folders and
 * the key store's entry derive from; this menu names it as people know it.
 */
export function template(display: string | undefined): MenuItem[] {
  const name = display?.trim() || "Kavo";
  const separator: MenuItem = { type: "separator" };
  return [
    {
      label: name,
      submenu: [
        { role: "about", label: `About ${name}` },
        separator,
        { role: "hide", label: `Hide ${name}` },
        { role: "hideOthers" },
        { role: "unhide" },
        separator,
        { role: "quit", label: `Quit ${name}` },
      ],
    },
    { label: "File", submenu: [{ role: "close" }] },
    { role: "editMenu" },
    {
      label: "Window",
      submenu: [
        { role: "minimize" },
        { role: "zoom" },
        { role: "togglefullscreen" },
        separator,
        { role: "front" },
      ],
    },
  ];
}
