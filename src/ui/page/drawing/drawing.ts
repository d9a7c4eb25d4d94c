import { createPieces } from "./pieces.ts";

/** What tells an element from its neighbours of the same kind, the strongest first. */
const KEYS = [
  "id",
  "data-item",
  "data-card",
  "data-f",
  "data-keep",
  "data-group",
  "data-del",
  "data-drag-share",
  "data-pv",
  "data-q",
  "data-fx-key",
  "data-step",
];
/** A control with one of these is the same one after a press, although it then sends something else. */
const TOGGLE = ["aria-checked", "aria-pressed", "aria-expanded"];
/** The hint beside a dragged card: the drag puts it into the page, and no drawing may touch it. */
const HINT = "xhint";

/**
 * Draws markup into the page and touches only what differs from the markup before. What stays keeps all that the
 * person does with it: typed words and their caret, a selection, an open menu, scrolling, a running motion.
 */
export function createDrawing(root: HTMLElement) {
  const parser = document.createElement("template");
  const pieces = createPieces();
  let markup: string | null = null;
  /** The last markup as a tree that nothing has touched since. */
  let drawn: ParentNode = document.createDocumentFragment();
  /** Elements that no longer look as they were drawn. */
  const changed = new Set<Element>();
  let created: Element[] = [];

  function create(node: Node): ChildNode {
    const made = pieces.copy(node);
    if (made instanceof Element) created.push(made);
    return made;
  }

  function patchChildren(live: ParentNode, before: ParentNode, now: ParentNode): void {
    const there = [...live.childNodes].filter((node) => !isHint(node));
    const old = [...before.childNodes];
    const next = [...now.childNodes];
    // Something other than a drawing has added or removed elements: all of them are drawn anew.
    if (there.length !== old.length) {
      for (const node of there) node.remove();
      live.append(...next.map(create));
      return;
    }
    // Most drawings change little: what is the same at both ends needs no look.
    const isSame = (a: Node | undefined, b: Node | undefined) => a && b && a.isEqualNode(b);
    let first = 0;
    let last = 0;
    if (changed.size === 0) {
      while (isSame(old[first], next[first])) first++;
      while (
        last < Math.min(old.length, next.length) - first &&
        isSame(old.at(-1 - last), next.at(-1 - last))
      )
        last++;
    }
    const inside = <Item>(list: Item[]) => list.slice(first, list.length - last);
    patchSome(live, inside(there), inside(old), inside(next), there[there.length - last] ?? null);
  }

  function patchSome(
    live: ParentNode,
    there: ChildNode[],
    old: Node[],
    next: Node[],
    end: ChildNode | null,
  ): void {
    const pairs = new Map<string, { live: ChildNode; before: Node }[]>();
    old.forEach((node, at) => {
      const before = pieces.read(node);
      const name = signature(before);
      const pair = { live: there[at]!, before };
      const same = pairs.get(name);
      if (same) same.push(pair);
      else pairs.set(name, [pair]);
    });
    const matched = next.map((place) => {
      const node = pieces.read(place);
      return { node, pair: pairs.get(signature(node))?.shift() };
    });
    const kept = new Set(matched.map(({ pair }) => pair?.live));
    let place = there.find((node) => kept.has(node)) ?? end;
    for (const node of there) if (!kept.has(node)) node.remove();
    for (const { node, pair } of matched) {
      while (place && isHint(place)) place = place.nextSibling;
      const drawnNode = pair ? patch(pair.live, pair.before, node) : create(node);
      // The element may have been made anew in its old place.
      if (place && place === pair?.live) place = drawnNode;
      if (drawnNode === place) place = place.nextSibling;
      else live.insertBefore(drawnNode, place);
    }
  }

  /** Answers the node that stands there afterwards. */
  function patch(live: ChildNode, before: Node, now: Node): ChildNode {
    const isStale = changed.size > 0 && [...changed].some((element) => live.contains(element));
    if (!isStale && (before === now || before.isEqualNode(now))) return live;
    if (!(live instanceof Element)) {
      live.nodeValue = now.nodeValue;
      return live;
    }
    const element = now as Element;
    if (changed.has(live) || isWhole(element)) {
      const made = create(now);
      live.replaceWith(made);
      return made;
    }
    patchAttributes(live, before as Element, element);
    if (isTextField(live)) patchField(live, before as TextField, now as TextField);
    else patchChildren(live, before as Element, element);
    return live;
  }

  return {
    differs: (html: string): boolean => html !== markup || changed.size > 0,
    /** Answers the elements that are new. */
    draw(html: string): Element[] {
      parser.innerHTML = pieces.cut(html);
      created = [];
      // The parser's own fragment is emptied by its next use.
      const now = document.createDocumentFragment();
      now.append(parser.content);
      patchChildren(root, drawn, now);
      drawn = now;
      markup = html;
      changed.clear();
      return created;
    },
    /** The next drawing makes this element anew, also where its markup is the same. */
    changed: (element: Element): void => void changed.add(element),
  };
}

const isHint = (node: Node): boolean => node instanceof Element && node.classList.contains(HINT);

/**
 * These elements are replaced as soon as anything in them changes:
 * - effects draw into their own element
 * - the choice in a select can't be told from its markup
 * - the words of the onboarding, and the picture beside them, move to one common clock
 * - a running motion would jump if its delay were changed
 */
const WHOLE = '[data-fx], select, .obbody, .istage, [style*="animation-delay"]';
const isWhole = (element: Element): boolean => element.matches(WHOLE);

function signature(node: Node): string {
  if (!(node instanceof Element)) return node.nodeName;
  const own = keyOf(node);
  // A row without a key is known by what it holds.
  const key = own || (node.localName === "li" && node.firstElementChild ? keyOf(node.firstElementChild) : "");
  return `${node.localName} ${node.classList[0] ?? ""} ${key}`;
}

function keyOf(element: Element): string {
  for (const name of KEYS) {
    const value = element.getAttribute(name);
    if (value !== null) return `${name}=${value}`;
  }
  const action = element.getAttribute("data-a");
  if (action === null) return "";
  const isToggle = TOGGLE.some((name) => element.hasAttribute(name));
  return isToggle ? action : `${action} ${element.getAttribute("data-p") ?? ""}`;
}

function patchAttributes(live: Element, before: Element, now: Element): void {
  for (const { name } of before.attributes)
    if (name !== "class" && !now.hasAttribute(name)) live.removeAttribute(name);
  for (const { name, value } of now.attributes)
    if (name !== "class" && before.getAttribute(name) !== value) live.setAttribute(name, value);
  if (before.getAttribute("class") === now.getAttribute("class")) return;
  // The page has added classes of its own, which stay.
  for (const name of before.classList) if (!now.classList.contains(name)) live.classList.remove(name);
  for (const name of now.classList) if (!before.classList.contains(name)) live.classList.add(name);
}

type TextField = HTMLInputElement | HTMLTextAreaElement;
const isTextField = (element: Element): element is TextField =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;

/** What was typed stays, also where everything was deleted. Only an untouched field follows the new state. */
function patchField(live: TextField, before: TextField, now: TextField): void {
  const untouched = live.value === before.defaultValue;
  if (live.defaultValue !== now.defaultValue) live.defaultValue = now.defaultValue;
  if (untouched && live.value !== now.defaultValue) live.value = now.defaultValue;
}
