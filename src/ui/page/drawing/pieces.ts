const PLACE = "data-piece";
const EDGES = /<(?:li|button)[\s>]|<\/(?:li|button)>/g;

type Piece = { text: string; node?: ChildNode };

/**
 * Reading markup takes longer than all the rest of a drawing, and most of it is list items and buttons that are the
 * same as a second before. They are cut out as texts: one that was there already is neither read nor compared again.
 */
export function createPieces() {
  const parser = document.createElement("template");
  let last = 0;
  let ids = new Map<string, string>();
  let pieces = new Map<string, Piece>();
  /** Those of the markup before, until the new one is drawn. */
  let before = pieces;

  /** The markup with an empty element in each piece's place. */
  function cut(html: string): string {
    before = pieces;
    const known = ids;
    ids = new Map();
    pieces = new Map();
    let rest = "";
    let from = 0;
    for (const { start, end } of piecesIn(html)) {
      const text = html.slice(start, end);
      const id = ids.get(text) ?? known.get(text) ?? String(++last);
      ids.set(text, id);
      pieces.set(id, before.get(id) ?? { text });
      const name = text.startsWith("<li") ? "li" : "button";
      rest += `${html.slice(from, start)}<${name} ${PLACE}="${id}"></${name}>`;
      from = end;
    }
    return rest + html.slice(from);
  }

  /** The piece that belongs in this place; any other node is itself. */
  function read(node: Node): Node {
    const id = node instanceof Element ? node.getAttribute(PLACE) : null;
    const piece = id === null ? undefined : (pieces.get(id) ?? before.get(id));
    if (!piece) return node;
    if (!piece.node) {
      parser.innerHTML = piece.text;
      piece.node = parser.content.firstChild!;
      piece.node.remove();
    }
    return piece.node;
  }

  /** A copy for the page, with all pieces in their places. */
  function copy(node: Node): ChildNode {
    const made = document.importNode(read(node), true);
    if (made instanceof Element)
      for (const place of made.querySelectorAll(`[${PLACE}]`))
        place.replaceWith(document.importNode(read(place), true));
    return made as ChildNode;
  }

  return { cut, read, copy };
}

/** Where the outermost pieces of the markup stand; an item may hold buttons and lists of its own. */
function* piecesIn(html: string): Generator<{ start: number; end: number }> {
  let depth = 0;
  let start = 0;
  for (const { 0: edge, index } of html.matchAll(EDGES))
    if (edge[1] !== "/") {
      if (depth++ === 0) start = index;
    } else if (depth > 0 && --depth === 0) yield { start, end: index + edge.length };
}
