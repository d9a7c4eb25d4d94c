import type { Actions, PageActions } from "../../state/actions.ts";

type Pressable = Actions & PageActions;

/** What was pressed: the control and, for a click, its event. */
export type Press = { control: HTMLElement; event?: MouseEvent | undefined };

/** Nothing is sent. */
export const DONE = Symbol("done");

/**
 * What the page does about actions before the application hears of them. A handler answers the payload that is sent,
 * or `DONE`; an action without a handler is sent as it was drawn.
 */
export type Presses = {
  [Name in keyof Pressable]?: (payload: Drawn<Pressable[Name]>, press: Press) => unknown;
};

/** A payload as a control carries it; a form's fields come on top. */
type Drawn<Payload> = Payload extends undefined ? Record<string, unknown> : Payload;
