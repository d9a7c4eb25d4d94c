import { icon } from "../icons.ts";
import { control, type ViewAction } from "./toolkit.ts";

/** An entry of a menu that shows by a tick which one is chosen. */
export const menuChoice = (
  html: string,
  isChosen: boolean,
  action: ViewAction,
  payload: unknown,
  { extraClass = "", dropOrg }: { extraClass?: string; dropOrg?: string | undefined } = {},
): string =>
  control(html + icon("check", 14), action, payload, {
    cls: `xitem${extraClass && ` ${extraClass}`}`,
    more: { role: "menuitemradio", "aria-checked": String(isChosen), "data-drop-org": dropOrg },
  });
