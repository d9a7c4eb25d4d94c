import { byData, closestTo, type Page } from "../page.ts";

/** For so long the pointer rests on a row before its preview shows. */
const SHOW_MS = 450;
/** The next meetings are asked for before the end of the list is in sight. */
const REACH = "0px 0px 600px 0px";

/**
 * The list of meetings loads on towards its end, and shows a meeting's preview to a pointer that rests on its row, or to the
 * space bar.
 */
export function createMeetingsList({ root, ui, timers, state, send }: Page) {
  let watching: { end: Element; list: string; watcher: IntersectionObserver } | null = null;

  function show(key: string | null): void {
    ui.preview = key;
    for (const preview of root.querySelectorAll<HTMLElement>(".mprev.show")) {
      if (key && preview.id === `pv-${key}`) continue;
      preview.classList.remove("show");
      preview.hidden = true;
    }
    if (!ui.preview) return;
    const preview = document.getElementById(`pv-${ui.preview}`);
    if (!preview) {
      ui.preview = null;
      return;
    }
    preview.hidden = false;
    preview.classList.add("show");
  }

  function watch(): void {
    const end = root.querySelector(".mmore[data-more]");
    const { items, filters, anchor } = state()?.meetings ?? {};
    // Another filter's first page is as long as this one's.
    const list = JSON.stringify([items?.length, filters, anchor]);
    if (watching && watching.end === end && watching.list === list) return;
    watching?.watcher.disconnect();
    watching = null;
    if (!end) return;
    let isAsked = false;
    const watcher = new IntersectionObserver(
      (entries) => {
        if (isAsked || !entries.some(({ isIntersecting }) => isIntersecting)) return;
        isAsked = true;
        send("meetings:more");
      },
      { root: root.querySelector(".main"), rootMargin: REACH },
    );
    watcher.observe(end);
    watching = { end, list, watcher };
  }

  const rowAt = (target: EventTarget | null) => closestTo(target, ".mrow[data-pv]");
  const isSpace = (event: KeyboardEvent) => event.key === " " || event.code === "Space";

  function hide(): void {
    timers.clear("preview");
    if (ui.preview) show(null);
  }

  return {
    afterDrawing(): void {
      if (state()?.view !== "meetings") {
        ui.preview = null;
        watching?.watcher.disconnect();
        watching = null;
        return;
      }
      if (ui.toTop) {
        const pane = root.querySelector(".main");
        if (pane) pane.scrollTop = 0;
        ui.toTop = false;
      }
      if (ui.preview) show(ui.preview);
      watch();
    },
    install(): void {
      // A page drawn under a still pointer opens nothing: only a move does.
      document.addEventListener("mousemove", ({ target }) => {
        timers.clear("preview");
        const key = rowAt(target)?.dataset.pv;
        if (key === ui.preview) return;
        hide();
        if (key) timers.set("preview", SHOW_MS, () => show(key));
      });
      document.addEventListener("mousedown", hide);
      document.addEventListener("keydown", (event) => {
        if (event.key === "Escape") hide();
        const key = isSpace(event) && !event.repeat ? rowAt(event.target)?.dataset.pv : undefined;
        if (!key || event.target !== rowAt(event.target)) return;
        event.preventDefault();
        show(ui.preview === key ? null : key);
      });
      document.addEventListener("keyup", (event) => {
        if (isSpace(event) && rowAt(event.target)) event.preventDefault();
      });
      document.addEventListener("focusin", ({ target }) => {
        if (ui.preview && byData(root, "pv", ui.preview) !== target) hide();
      });
    },
  };
}
