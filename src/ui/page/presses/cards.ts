import type { CardAnswer } from "../../state/cards.ts";
import type { CardMotion } from "../card-motion.ts";
import type { Page } from "../page.ts";
import { DONE, type Press, type Presses } from "../press.ts";

const AGAIN_MS = 800;

/** Server cards: a double click counts once, and an answer with which a card leaves goes by its motion. */
export function cardPresses({ page, motion }: { page: Page; motion: CardMotion }): Presses {
  const { ui, clock, render } = page;
  let last = { key: "", at: Number.NEGATIVE_INFINITY };

  const guarded =
    (name: string) =>
    (payload: object, { control }: Press): unknown => {
      const key = `${name}|${JSON.stringify(payload)}`;
      const now = clock.now();
      if (key === last.key && now - last.at < AGAIN_MS) return DONE;
      last = { key, at: now };
      const hadMenu = Boolean(ui.cardMenu);
      ui.cardMenu = null;
      const { leave } = control.dataset;
      if (name === "card:answer" && (leave === "t" || leave === "l")) {
        const card = control.closest<HTMLElement>(".xcard");
        motion.commit(card, payload as CardAnswer, leave, "button");
        return DONE;
      }
      if (hadMenu) render();
      return payload;
    };

  return {
    "card:menu": ({ cardId, menu }) => {
      const key = `${cardId}|${menu}`;
      ui.cardMenu = ui.cardMenu === key ? null : key;
      render();
      return DONE;
    },
    "card:answer": guarded("card:answer"),
    "card:expand": guarded("card:expand"),
    "card:collapse": guarded("card:collapse"),
    "card:copy": guarded("card:copy"),
    "card:open": guarded("card:open"),
    "record:stop": (payload) => {
      motion.endPressed();
      return payload;
    },
  };
}
