import { label } from "../../../words/meetings-in-progress.ts";
import { type Page, screenKey } from "../page.ts";

type Needs = Pick<Page, "root" | "ui" | "state"> & { say(words: string): void };

/** Screen readers say the heading of each new screen, and when this computer begins to record. */
export function createScreenNews({ root, ui, state, say }: Needs) {
  let screen = "";
  let recorded: string | undefined;
  return {
    afterDrawing(): void {
      const [before, now] = [screen, screenKey(state())];
      screen = now;
      const heading = root.querySelector<HTMLElement>(".main h1, .authpage h1");
      // A screen reader reads the first screen by itself, and always what has the keyboard.
      const isNew = before !== "" && now !== before && heading !== document.activeElement;
      const meeting = root.querySelector(".shell.hears") ? state()?.live?.meetingId : undefined;
      const begins = meeting !== undefined && meeting !== recorded;
      if (begins) recorded = meeting;
      const news = [
        begins && label({ phase: "recording", own: true, platform: null }, ui.lang),
        isNew && heading?.textContent,
      ];
      const words = news.filter(Boolean).join(". ");
      if (words) say(words);
    },
  };
}
