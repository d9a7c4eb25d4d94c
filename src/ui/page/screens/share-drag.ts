import { attempt } from "../../../base/attempt.ts";
import { byData, closestTo, type Page } from "../page.ts";

/** What a dragged row carries; its data is the meeting's id. */
const TYPE = "application/x-quorvel-share";
/** How long a dropped row glides to its organisation before the meeting is filed there. */
const GLIDE_MS = 320;

/**
 * A meeting that somebody shared is dragged from the list onto an organisation of the organisation menu, which
 * opens for it. The page stands still meanwhile, and until the dropped row has arrived.
 */
export function createShareDrag({ root, ui, clock, send, render }: Page) {
  let dragged: string | null = null;
  let openedMenu: HTMLDetailsElement | null = null;
  let target: HTMLElement | null = null;
  let gliding = false;

  const rowOf = (id: string) => byData(root, "drag-share", id);
  const targetAt = (event: DragEvent) => closestTo(event.target, "[data-drop-org]");

  function mark(entry: HTMLElement | null): void {
    if (entry === target) return;
    target?.classList.remove("dropping");
    entry?.classList.add("dropping");
    target = entry;
  }

  /** Draws what had to wait. */
  function catchUp(): void {
    if (!ui.pendingRender) return;
    ui.pendingRender = false;
    render();
  }

  function start(event: DragEvent): boolean {
    const row = closestTo(event.target, "[data-drag-share]");
    const id = row?.dataset.dragShare;
    if (!row || !id) return false;
    dragged = id;
    ui.dragging = true;
    attempt(() => {
      event.dataTransfer!.setData(TYPE, id);
      event.dataTransfer!.effectAllowed = "move";
      // The whole row would hide the organisations it is dragged to.
      const title = row.querySelector(".mtitle");
      if (title) event.dataTransfer!.setDragImage(title, 0, 12);
    });
    const menu = root.querySelector<HTMLDetailsElement>("details.orgsw");
    if (menu && !menu.open) {
      menu.open = true;
      openedMenu = menu;
    }
    row.classList.add("dragging");
    return true;
  }

  const isOurs = (event: DragEvent) =>
    dragged !== null && Boolean(event.dataTransfer && [...event.dataTransfer.types].includes(TYPE));

  function dragover(event: DragEvent): boolean {
    if (!isOurs(event)) return false;
    const entry = targetAt(event);
    mark(entry);
    if (!entry) return false;
    event.preventDefault();
    event.dataTransfer!.dropEffect = "move";
    return true;
  }

  function leave(event: DragEvent): void {
    const to = event.relatedTarget as Node | null;
    if (target?.contains(event.target as Node) && !target.contains(to)) mark(null);
  }

  function drop(event: DragEvent): boolean {
    const entry = targetAt(event);
    const orgId = entry?.dataset.dropOrg;
    if (!isOurs(event) || !entry || !orgId) return false;
    event.preventDefault();
    const meetingId = dragged!;
    if (attempt(() => event.dataTransfer!.getData(TYPE)) !== meetingId) return false;
    const row = rowOf(meetingId);
    const way = ui.reduce ? null : between(row, entry);
    mark(null);
    const file = () => {
      gliding = false;
      ui.dragging = false;
      send("share:file", { meetingId, orgId });
      catchUp();
    };
    if (!row || !way) {
      file();
      return true;
    }
    row.style.setProperty("--gx", `${way.x}px`);
    row.style.setProperty("--gy", `${way.y}px`);
    row.classList.add("glide");
    gliding = true;
    clock.setTimeout(() => {
      file();
      row.classList.remove("glide");
    }, GLIDE_MS);
    return true;
  }

  function end(): boolean {
    if (dragged === null) return false;
    rowOf(dragged)?.classList.remove("dragging");
    dragged = null;
    mark(null);
    if (openedMenu) openedMenu.open = false;
    openedMenu = null;
    if (!gliding) {
      ui.dragging = false;
      catchUp();
    }
    return true;
  }

  return { start, dragover, leave, drop, end };
}

/** From the middle of one element to that of another; nothing when one of them has no place on the page. */
function between(from: Element | null, to: Element): { x: number; y: number } | null {
  const [a, b] = [from?.getBoundingClientRect(), to.getBoundingClientRect()];
  if (!a?.width || !b.width) return null;
  return {
    x: Math.round(b.x + b.width / 2 - a.x - a.width / 2),
    y: Math.round(b.y + b.height / 2 - a.y - a.height / 2),
  };
}
