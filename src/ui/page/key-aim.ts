/** As long as a key may be pressed without a look at what it presses. */
const AIM_MS = 500;

/**
 * A key presses what the person knows to have the keyboard. One that is held, or pressed again, isn't meant for what
 * has taken the place of the first control.
 */
export function createKeyAim(now: () => number) {
  let before = "";
  /** What a drawing has given the keyboard to, until the person shows that they know it. */
  let given: { to: string; at: number } | null = null;

  const known = () => {
    given = null;
  };

  function pressed(event: KeyboardEvent): void {
    const writes = event.key === " " ? "input, textarea" : "textarea";
    const isText = event.target instanceof Element && event.target.matches(writes);
    const presses = (event.key === "Enter" || event.key === " ") && !isText;
    if (!presses) known();
    if (!presses || event.isComposing) return;
    const isNew = given !== null && given.to === focused() && now() - given.at < AIM_MS;
    if (event.repeat || isNew) event.preventDefault();
  }

  return {
    beforeDrawing(): void {
      before = focused();
    },
    afterDrawing(): void {
      const to = focused();
      if (to !== before) given = { to, at: now() };
    },
    install(): void {
      document.addEventListener("keydown", pressed, { capture: true });
      document.addEventListener("pointerdown", known, { capture: true });
    },
  };
}

function focused(): string {
  const { a = "", p = "", f = "" } = (document.activeElement as HTMLElement | null)?.dataset ?? {};
  return a + p + f;
}
