import type { Line } from "./companion-lines.ts";

/** Seconds: the longest tap, and the longest pause between two taps. */
const TAP_MAX = 0.25;
const GAP_MAX = 0.3;

/**
 * Answers true when the key goes up that completes a double tap of Right Shift. The companion's own times count, since its
 * lines may arrive late and all at once.
 *
 * idle → first (down) → up (a whole tap) → second (down again) → idle
 */
export function createDetector(): (line: Line) => boolean {
  let phase: "idle" | "first" | "up" | "second" = "idle";
  let pressedAt = 0;
  let releasedAt = 0;

  return ({ t, ts }) => {
    const at = Number(ts);
    if (t === "x") phase = "idle";
    else if (t === "sd") {
      phase = phase === "up" && at - releasedAt <= GAP_MAX ? "second" : "first";
      pressedAt = at;
    } else if (t === "su") {
      const isTap = at - pressedAt < TAP_MAX;
      if (phase === "second") {
        phase = "idle";
        return isTap;
      }
      if (phase === "first") {
        phase = isTap ? "up" : "idle";
        releasedAt = at;
      }
    }
    return false;
  };
}
