import { fieldOf, type Page } from "./page.ts";

/** So long after its last key or press a hand may still be in a search or a list, which hold nothing to be lost. */
const HAND_MS = 30_000;

/** Tells the application while the person is at something here: the window then stays where it is. */
export function createTyping({
  root,
  ui,
  clock,
  timers,
  state,
  send,
}: Pick<Page, "root" | "ui" | "clock" | "timers" | "state" | "send">) {
  let wasTyping = false;
  let touchedAt = Number.NEGATIVE_INFINITY;

  const searchField = () => fieldOf(root, "search", "query");

  const isDraft = (field: HTMLInputElement | HTMLTextAreaElement) =>
    field !== searchField() &&
    field.value.trim() !== "" &&
    (field.value !== field.defaultValue || field === document.activeElement);

  /** Whoever has gone to another program has left a search or a list behind, but not their words. */
  const isAtHand = () => document.hasFocus() && clock.now() - touchedAt < HAND_MS;

  function look(): void {
    const isWriting =
      state()?.view === "settings" &&
      Object.keys(ui.unsaved.words).some((key) => key.startsWith("settings|"));
    const fields = [...root.querySelectorAll<HTMLInputElement>("[data-f]")];
    const isTyping = isWriting || isAtHand() || fields.some(isDraft);
    if (isTyping === wasTyping) return;
    wasTyping = isTyping;
    send("page:typing", { isTyping });
  }

  function touched(): void {
    touchedAt = clock.now();
    timers.set("hand", HAND_MS, look);
    look();
  }

  return {
    afterDrawing: look,
    install(): void {
      document.addEventListener("input", ({ target }) => (target === searchField() ? touched() : look()));
      const pressed = ({ target }: MouseEvent) => (target as Element).closest("#pick li") && touched();
      // Before the press is carried out: it may take the row away.
      document.addEventListener("click", pressed, { capture: true });
      for (const event of ["focusin", "focusout"]) document.addEventListener(event, look);
      for (const event of ["focus", "blur"]) addEventListener(event, look);
    },
  };
}
