import { fx, type Ui } from "./toolkit.ts";

const LIGHT = { size: "md", theme: "light", variant: "colorful", strength: 1 };

/** The light around what the person is waiting for, or asked. Without motion there is none. */
export const beam = (key: string, ui: Ui): string =>
  ui.reduce ? "" : fx("beam", key, LIGHT, '<span class="fxring"></span>');

/** Stands in the place of an effect until that is there, and without motion for good. */
export const RING = '<i class="fxring"></i>';

/** The same light around a field or a row. */
export const beamOrRing = (key: string, ui: Ui): string => (ui.reduce ? RING : fx("beam", key, LIGHT, RING));
