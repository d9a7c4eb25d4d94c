/*
 * The names that views, page and style sheet share, each in one place: views draw the first lists, the page finds
 * them; the page sets the last two, the style sheet draws them.
 */

/** The element that holds the whole page. It carries `data-os`, `lang`, `dir` and, when asked for, the class. */
export const ROOT = { id: "app", os: "data-os", reduced: "reduce-motion" } as const;

export const CLASSES = [
  // The page
  "main",
  "sr",
  // A sheet or dialog is a card with a `data-card` inside a veil.
  "dcard",
  "dveil",
  // Menus: a drop-down that closes after a choice, and the one at the pointer.
  "xmenu",
  "ctxmenu",
  "xitem",
  "sharemenu",
  // Settings
  "settings",
  "scard",
  "shead",
  "sgbody",
  // Onboarding
  "obveil",
  "obnext",
  // Home
  "askwrap",
  "pop",
  "pop-o",
  // Meetings
  "mitem",
  "mrow",
  "mprev",
  "dl",
  "msh",
  "mmore",
  // The share sheet
  "sharesheet",
  "shresults",
  "shpick",
  "shline",
  "sherr",
  "shundo",
  "shgo",
  // Server cards
  "xc-head",
  "xc-hacts",
  "xc-pick",
  "xc-menu",
  // Reminders
  "otwhen",
  "otq",
] as const;
export type ClassName = (typeof CLASSES)[number];

/** `toneh` heads the writing card, `tonecount` counts its characters. */
export const IDS = ["toneh", "tonecount"] as const;
/** The header of a section of Meetings: this before the section's key. */
export const SECTION_ID = "mh-";

/** `data-scope` of the forms whose fields the page handles itself. */
export const SCOPES = ["tone", "work", "share", "delreason", "delacct"] as const;

export const ATTRIBUTES = [
  "data-card",
  "data-scroll",
  "data-del",
  "data-drag-share",
  "data-pv",
  "data-q",
  "data-change",
] as const;

/** Classes that the page sets. */
export const PAGE_CLASSES = [
  "seen",
  "morph",
  "typing",
  "anim",
  "is-still",
  "on",
  "open",
  "show",
  "dragging",
  "dropping",
  "glide",
  "xdrag",
  "xhinting",
  "xhint",
  "xgap",
  "pos",
  "neg",
  "atl",
  "atr",
  "go",
  "xleaving",
  "xsnack",
  "swap",
] as const;
export type PageClass = (typeof PAGE_CLASSES)[number];

/** Properties that the page sets and the style sheet reads. */
export const PAGE_PROPERTIES = [
  "--t0",
  "--d",
  "--w",
  "--after",
  "--it",
  "--sc-dur",
  "--sc-t0",
  "--am-phase",
  "--xwash",
  "--gx",
  "--gy",
] as const;
export type PageProperty = (typeof PAGE_PROPERTIES)[number];
/** Properties that the views set: the record button's arc. */
export const VIEW_PROPERTIES = ["--rb-d", "--rb-turn"] as const;

/** The selector of a shared class. */
export const dot = <Name extends ClassName | PageClass>(name: Name): `.${Name}` => `.${name}`;
