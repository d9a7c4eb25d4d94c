import * as live from "../drawing/live-column.ts";
import type { ReadingPlace } from "../drawing/reading-place.ts";
import type { Page } from "../page.ts";
import { DONE, type Presses } from "./press.ts";

/** An answered question that the server still asks shows again after this long. */
const RESOLVING_MS = 12_000;

type Needs = { page: Page; place: Pick<ReadingPlace, "noteOwnAction" | "toNewest"> };

/** Presses on the live screen's follow-ups, decisions and tasks: what they do shows before the application has said so. */
export function livePresses({ page, place }: Needs): Presses {
  const { ui, clock, render } = page;
  return {
    action: (payload) => {
      const id = payload.actionId;
      if (!id) return payload;
      const now = clock.now();
      ui.resolving = { ...ui.resolving, [id]: now };
      render();
      clock.setTimeout(() => {
        if (ui.resolving?.[id] !== now) return;
        delete ui.resolving[id];
        render();
      }, RESOLVING_MS);
      return payload;
    },
    "flag:open": ({ itemId }) => {
      ui.reasonsFor = ui.reasonsFor === itemId ? null : itemId;
      render();
      return DONE;
    },
    feedback: (payload) => {
      const { itemId, verdict, reason } = payload;
      if (verdict === "down") {
        ui.reasonsFor = null;
        ui.flagged[itemId] = reason || true;
        ui.fold[itemId] = true;
        live.unlike(ui.opt, itemId);
      } else live.like(ui.opt, itemId, clock.now());
      render();
      return payload;
    },
    "feedback:undo": (payload) => {
      delete ui.flagged[payload.itemId];
      ui.fold[payload.itemId] = false;
      place.noteOwnAction();
      render();
      return payload;
    },
    asked: (payload) => {
      const asked = payload.asked !== false;
      live.ask(ui.opt, payload.itemId, asked, clock.now());
      ui.fold[payload.itemId] = asked;
      render();
      return payload;
    },
    "followup:expand": (payload) => {
      const expanded = payload.expanded !== false;
      ui.fold[payload.itemId] = !expanded;
      render();
      return { ...payload, expanded };
    },
    "live:newest": () => {
      ui.newAbove = 0;
      render();
      place.toNewest();
      return DONE;
    },
  };
}
