/** An element of a drawn page, as far as a test looks at it. */
export type Drawn = {
  tag: string;
  attributes: Record<string, string>;
  children: (Drawn | string)[];
  parent: Drawn | null;
};

const VOID = ["input", "br", "hr", "img", "meta", "link"];
const ENTITIES: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', "#39": "'", "#96": "`" };
const plain = (text: string): string =>
  text.replace(/&(\w+|#\d+);/g, (whole, name) => ENTITIES[name] ?? whole);

/** Reads markup strictly: a tag that is left open, or closed by another one, is a fault in a view. */
export function readMarkup(html: string): Drawn {
  const root: Drawn = { tag: "", attributes: {}, children: [], parent: null };
  let at = root;
  let end = 0;
  for (const found of html.matchAll(/<(\/?)([a-z][\w-]*)((?:\s+[^\s=>/]+(?:="[^"]*")?)*)\s*(\/?)>/gi)) {
    const between = html.slice(end, found.index);
    if (between.includes("<")) throw new Error(`a stray < in ${between.slice(0, 200)}`);
    if (between) at.children.push(plain(between));
    end = found.index + found[0].length;
    const [, closes, tag = "", written = "", selfClosed] = found;
    if (closes) {
      if (at.tag !== tag || !at.parent)
        throw new Error(`</${tag}> closes <${at.tag}> near ${html.slice(end - 200, end)}`);
      at = at.parent;
      continue;
    }
    const attributes: Record<string, string> = {};
    for (const [, name = "", value = ""] of written.matchAll(/([^\s=]+)(?:="([^"]*)")?/g)) {
      if (name in attributes) throw new Error(`${name} twice in ${found[0]}`);
      attributes[name] = plain(value);
    }
    const element: Drawn = { tag, attributes, children: [], parent: at };
    at.children.push(element);
    if (!selfClosed && !VOID.includes(tag)) at = element;
  }
  if (at !== root) throw new Error(`<${at.tag}> is never closed`);
  return root;
}

export function* elementsOf(element: Drawn): Generator<Drawn> {
  for (const child of element.children)
    if (typeof child !== "string") {
      yield child;
      yield* elementsOf(child);
    }
}

export const textOf = (element: Drawn): string =>
  element.children.map((child) => (typeof child === "string" ? child : textOf(child))).join(" ");

export const hasClass = ({ attributes }: Drawn, name: string): boolean =>
  (attributes.class ?? "").split(/\s+/).includes(name);

/** The closest element around it, or itself, that carries the attribute. */
export function around(element: Drawn | null, attribute: string): Drawn | null {
  for (let at = element; at; at = at.parent) if (attribute in at.attributes) return at;
  return null;
}
