import { buildPayload } from "../../views/build-payload.ts";
import { parsePayload } from "../../views/toolkit.ts";
import { DONE, type Press, type Presses } from "./press.ts";

type Needs = {
  /** What each screen does about its own actions. */
  presses: Presses[];
  /** Any press inside Home's popup but the choice of an inline list closes it. */
  leavePopup(): void;
  send(name: string, payload: unknown): void;
};

/** Everything that can be pressed comes by here: the page does its own part, and the application hears the rest. */
export function createActions({ presses, leavePopup, send }: Needs) {
  const handlers: Record<string, (payload: unknown, press: Press) => unknown> = Object.assign({}, ...presses);

  return function onAction(control: HTMLElement, event?: MouseEvent): void {
    const name = control.dataset.a;
    if (!name) return;
    const press = { control, event };
    const payload = collect(control);
    if (control.closest(".pop") && name !== "home:pick") leavePopup();
    const handler = handlers[name];
    const sent = handler ? handler(payload, press) : payload;
    if (sent !== DONE) send(name, sent);
  };
}

/** What a control sends: its own payload, and the fields of its form where it asks for them. */
export function collect(control: HTMLElement): Record<string, unknown> {
  const scope = control.dataset.collect === undefined ? null : control.closest("[data-scope]");
  const fields = [...(scope?.querySelectorAll<HTMLInputElement>("[data-f]") ?? [])];
  return buildPayload(
    parsePayload(control.dataset.p),
    // A date that was typed by half has no value, and would count as none.
    fields.map((field) => ({ k: field.dataset.f ?? "", v: field.validity.badInput ? "?" : field.value })),
  );
}
