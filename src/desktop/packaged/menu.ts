import type { MenuItemConstructorOptions } from "electron";
import type { MenuItem } from "../desktop.ts";

/** The items as the shell takes them: in its labels one "&" marks the letter behind it, and two are one. */
export const templateOf = (items: MenuItem[]): MenuItemConstructorOptions[] =>
  items.map((item) => ({
    ...item,
    ...("label" in item && item.label && { label: item.label.replaceAll("&", "&&") }),
    ...("submenu" in item && { submenu: templateOf(item.submenu) }),
  }));
