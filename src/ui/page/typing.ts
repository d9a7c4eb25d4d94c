import type { Page } from "./page.ts";

/** Tells the application while something is being typed: the window then stays where it is. */
export function createTyping({ root, ui, send }: Pick<Page, "root" | "ui" | "send">) {
  let wasTyping = false;

  const isBegun = (field: HTMLInputElement | HTMLTextAreaElement) =>
    field.value.trim() !== "" &&
    // The name of the list that was just chosen stands in Home's field.
    !(ui.pick && field.value === ui.pickLabel) &&
    (field.value !== field.defaultValue || field === document.activeElement);

  function look(): void {
    const fields = [...root.querySelectorAll<HTMLInputElement>("[data-f]")];
    const isTyping = ui.tone !== undefined || Boolean(ui.prof) || fields.some(isBegun);
    if (isTyping === wasTyping) return;
    wasTyping = isTyping;
    send("page:typing", { isTyping });
  }

  return {
    afterDrawing: look,
    install(): void {
      for (const event of ["input", "focusin", "focusout"]) document.addEventListener(event, look);
    },
  };
}
