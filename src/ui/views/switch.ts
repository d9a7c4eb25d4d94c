import { attrs, t, type ViewAction } from "./toolkit.ts";

/** Any setting that is on or off, with its words; the payload already holds what a press asks for. */
export const aiSwitch = (
  on: boolean,
  action: ViewAction,
  payload: unknown,
  title: string,
  line = "",
): string =>
  `<button type="button" class="switch${on ? " on" : ""}" role="switch" aria-checked="${on}"${attrs(action, payload)}><i class="knob"></i>${t(title)}${line && `<small>${t(line)}</small>`}</button>`;
