/** The icons of every window, drawn with one pen: 24 units, round ends; the strokes come from the style sheet. */
const PATHS = {
  alarm: '<circle cx="12" cy="12.8" r="7"/><path d="M12 9.4v3.4l2.2 1.6M4.6 6.6 7 4.6M19.4 6.6 17 4.6"/>',
  apple:
    '<path class="solid" d="M12.15 6.9c-.95 0-2.41-1.08-3.96-1.04-2.04.03-3.91 1.18-4.96 3.01-2.12 3.68-.55 9.11 1.52 12.1 1.01 1.45 2.2 3.08 3.79 3.03 1.52-.06 2.09-.98 3.93-.98 1.83 0 2.35.98 3.96.95 1.64-.03 2.68-1.48 3.68-2.95 1.15-1.69 1.63-3.32 1.66-3.41-.04-.02-3.18-1.23-3.22-4.86-.03-3.04 2.48-4.5 2.6-4.56-1.43-2.09-3.62-2.32-4.39-2.37-2-.16-3.67 1.08-4.61 1.08zM15.53 3.83c.84-1.01 1.4-2.43 1.24-3.83-1.2.05-2.66.8-3.53 1.82-.78.9-1.45 2.34-1.27 3.71 1.34.1 2.71-.69 3.56-1.7z"/>',
  back: '<path d="M19 12H5.4M11.2 6 5.2 12l6 6"/>',
  bell: '<path d="M6.2 16.4V11a5.8 5.8 0 0 1 11.6 0v5.4l1.4 1.8H4.8z"/><path d="M10.4 20.4h3.2"/>',
  bellOff:
    '<path d="M8 6.8A5.8 5.8 0 0 1 17.8 11v4.6M15.8 18.2H4.8l1.4-1.8V11c0-.6.1-1.2.3-1.8"/><path d="M10.4 20.4h3.2M4.6 4.4l15 15.2"/>',
  box: '<rect x="4.6" y="4.6" width="14.8" height="14.8" rx="4"/><path d="m8.6 12.2 2.5 2.5 4.5-5"/>',
  building:
    '<path d="M6 19.4V6a1.4 1.4 0 0 1 1.4-1.4h6A1.4 1.4 0 0 1 14.8 6v13.4M14.8 10h2.4a1.4 1.4 0 0 1 1.4 1.4v8M4 19.4h16"/><path d="M9 8.6h2.8M9 12h2.8M9 15.4h2.8"/>',
  bulb: '<path d="M9.4 16.6c0-2-2.6-3.2-2.6-6.4a5.2 5.2 0 0 1 10.4 0c0 3.2-2.6 4.4-2.6 6.4z"/><path d="M10.2 19.8h3.6"/>',
  calendar:
    '<rect x="4.6" y="6" width="14.8" height="13.4" rx="3"/><path d="M4.6 10.4h14.8M8.6 4v3.6M15.4 4v3.6"/>',
  check: '<path d="m5.5 12.4 4.2 4.2 8.8-9"/>',
  clock: '<circle cx="12" cy="12" r="8"/><path d="M12 7.6V12l2.9 1.8"/>',
  close: '<path d="m7 7 10 10M17 7 7 17"/>',
  copy: '<rect x="8.6" y="8.6" width="10.8" height="10.8" rx="2.8"/><path d="M15.4 8.4V7.2a2.6 2.6 0 0 0-2.6-2.6H7.2a2.6 2.6 0 0 0-2.6 2.6v5.6a2.6 2.6 0 0 0 2.6 2.6h1.2"/>',
  document:
    '<path d="M7 4.4h6.8l4.4 4.4v8.4a2.4 2.4 0 0 1-2.4 2.4H7.8a2.4 2.4 0 0 1-2.4-2.4V6A1.6 1.6 0 0 1 7 4.4z"/><path d="M13.6 4.6V9h4.4M8.8 12.6h6M8.8 15.8h4"/>',
  dots: '<g class="solid"><circle cx="6" cy="12" r="1.6"/><circle cx="12" cy="12" r="1.6"/><circle cx="18" cy="12" r="1.6"/></g>',
  down: '<path d="m7 10 5 5 5-5"/>',
  flag: '<path d="M6 20.5V4.2"/><path d="M6 5.2c4.2-2 7.2 2 12.4 0v8.6c-5.2 2-8.2-2-12.4 0"/>',
  folder:
    '<path d="M4.6 8.2a2 2 0 0 1 2-2h3.2l2 2.2h5.6a2 2 0 0 1 2 2v6.4a2 2 0 0 1-2 2H6.6a2 2 0 0 1-2-2z"/>',
  follow: '<path d="M19.6 11.2A7.8 7.8 0 1 1 15.4 5"/><path d="m8.8 11.4 3.2 3.2 8-8.4"/>',
  forward: '<path d="m10 7 5 5-5 5"/>',
  globe:
    '<circle cx="12" cy="12" r="8.2"/><path d="M3.8 12h16.4M12 3.8c2.3 2.3 3.4 5.1 3.4 8.2s-1.1 5.9-3.4 8.2c-2.3-2.3-3.4-5.1-3.4-8.2S9.7 6.1 12 3.8z"/>',
  hash: '<path d="M9.6 4.8 7.8 19.2M16.2 4.8l-1.8 14.4M5.2 9.4h14.4M4.4 14.6h14.4"/>',
  hidden:
    '<path d="M4.4 5.2 19.6 19"/><path d="M9.6 6.3A9.6 9.6 0 0 1 12 6c4.4 0 7.4 3.4 8.6 6a12 12 0 0 1-2.7 3.6M6.3 7.9A12.4 12.4 0 0 0 3.4 12c1.2 2.6 4.2 6 8.6 6 1.4 0 2.6-.3 3.7-.8"/>',
  history: '<path d="M4.6 5v4h4"/><path d="M5 8.8A7.8 7.8 0 1 1 4.3 13"/><path d="M12 8v4.3l2.8 1.7"/>',
  home: '<path d="M4 11.4 12 4.8l8 6.6"/><path d="M6.2 9.8v9.4h11.6V9.8"/><path d="M10.2 19.2v-4.6h3.6v4.6"/>',
  info: '<circle cx="12" cy="12" r="8.2"/><path d="M12 11.2v5M12 7.9h.01"/>',
  lines: '<path d="M5 7h14M5 12h9M5 17h5"/>',
  link: '<path d="M10.2 13.8a3.5 3.5 0 0 0 5 0l3.2-3.2a3.5 3.5 0 0 0-5-5l-1.2 1.2"/><path d="M13.8 10.2a3.5 3.5 0 0 0-5 0l-3.2 3.2a3.5 3.5 0 0 0 5 5l1.2-1.2"/>',
  mail: '<rect x="4" y="5.8" width="16" height="12.6" rx="2.6"/><path d="m4.8 7.8 7.2 5.4 7.2-5.4"/>',
  meetings:
    '<path d="M7.2 5h9.6"/><rect x="4.6" y="8.2" width="14.8" height="11" rx="2.8"/><path d="M8.4 12h7.2M8.4 15.4h4.2"/>',
  microphone:
    '<rect x="9" y="4" width="6" height="10.4" rx="3"/><path d="M5.8 11.8a6.2 6.2 0 0 0 12.4 0M12 18v2.4"/>',
  monitor: '<rect x="3.8" y="5" width="16.4" height="11.2" rx="2.4"/><path d="M12 16.2v3M8.4 19.2h7.2"/>',
  open: '<path d="M10.4 5.6H7.2a2.2 2.2 0 0 0-2.2 2.2v9a2.2 2.2 0 0 0 2.2 2.2h9a2.2 2.2 0 0 0 2.2-2.2v-3.2"/><path d="M14 4.8h5.2V10M19 5l-7.4 7.4"/>',
  pause:
    '<g class="solid"><rect x="6.6" y="5.4" width="3.8" height="13.2" rx="1.5"/><rect x="13.6" y="5.4" width="3.8" height="13.2" rx="1.5"/></g>',
  pen: '<path d="m4.8 19.2 1-4.3L16 4.7a1.8 1.8 0 0 1 2.5 0l.8.8a1.8 1.8 0 0 1 0 2.5L9.1 18.2z"/><path d="m14.2 6.6 3.2 3.2"/>',
  people:
    '<circle cx="9.2" cy="9" r="3.3"/><path d="M3.2 18.8c.6-3.1 3-4.7 6-4.7s5.4 1.6 6 4.7"/><path d="M15.2 5.9a3.3 3.3 0 0 1 0 6.2M17.2 14.5c2 .6 3.3 2 3.7 4.3"/>',
  person: '<circle cx="12" cy="8.6" r="3.7"/><path d="M4.9 19.4c.8-3.5 3.6-5.3 7.1-5.3s6.3 1.8 7.1 5.3"/>',
  pin: '<path d="M9 4.8h6l-.8 5.6 2.8 2.8v1.4H7v-1.4l2.8-2.8z"/><path d="M12 14.6v5"/>',
  play: '<path class="solid" d="M8 6.1c0-1 1.1-1.7 2-1.1l8.7 5.9c.8.5.8 1.7 0 2.2L10 19c-.9.6-2 0-2-1.1z"/>',
  plus: '<path d="M12 5.8v12.4M5.8 12h12.4"/>',
  question:
    '<circle cx="12" cy="12" r="8.2"/><path d="M9.7 9.8a2.4 2.4 0 1 1 3.5 2.2c-.8.4-1.2.9-1.2 1.8"/><path d="M12 16.4h.01"/>',
  quote:
    '<path d="M10.2 7.4C7.4 8.4 5.6 10.4 5.6 13.4v2.2a1.6 1.6 0 0 0 1.6 1.6h1.6a1.6 1.6 0 0 0 1.6-1.6V14a1.6 1.6 0 0 0-1.6-1.6H5.7M18.8 7.4c-2.8 1-4.6 3-4.6 6v2.2a1.6 1.6 0 0 0 1.6 1.6h1.6a1.6 1.6 0 0 0 1.6-1.6V14a1.6 1.6 0 0 0-1.6-1.6h-3.1"/>',
  record: '<circle cx="12" cy="12" r="8.4"/><circle class="rdot" cx="12" cy="12" r="4.2"/>',
  scales:
    '<path d="M12 4.6v14.8M8.4 19.4h7.2M5 7.4h14"/><path d="m5.6 7.6-2.4 5.6a2.5 2.5 0 0 0 4.8 0zM18.4 7.6 16 13.2a2.5 2.5 0 0 0 4.8 0z"/>',
  search: '<circle cx="10.5" cy="10.5" r="6.2"/><path d="m15.2 15.2 4.6 4.6"/>',
  shield: '<path d="m12 4.2 6.8 2.4v4.9c0 4.1-2.8 6.9-6.8 8.5-4-1.6-6.8-4.4-6.8-8.5V6.6z"/>',
  shift: '<path d="M12 4.8 4.8 12.2h3.7v6.6h7v-6.6h3.7z"/>',
  side: '<rect x="3.5" y="5" width="17" height="14" rx="3.4"/><path d="M9.5 5v14"/>',
  sound: '<path d="M4.6 10.4v3.2M8.3 7.6v8.8M12 5v14M15.7 8.4v7.2M19.4 10.4v3.2"/>',
  spark:
    '<path d="M10 4.8c.7 4 2.1 5.4 6.1 6.1-4 .7-5.4 2.1-6.1 6.1-.7-4-2.1-5.4-6.1-6.1 4-.7 5.4-2.1 6.1-6.1z"/><path d="M17.8 14.4c.4 2 1.1 2.7 3.1 3.1-2 .4-2.7 1.1-3.1 3.1-.4-2-1.1-2.7-3.1-3.1 2-.4 2.7-1.1 3.1-3.1z"/>',
  speaker:
    '<path d="M4.4 9.6h2.8l4.4-3.7v12.2l-4.4-3.7H4.4z"/><path d="M14.8 9.3a3.8 3.8 0 0 1 0 5.4M17.4 6.7a7.5 7.5 0 0 1 0 10.6"/>',
  stop: '<rect class="solid" x="6.5" y="6.5" width="11" height="11" rx="2.4"/>',
  tag: '<path d="M4.8 5.8v5.6a2 2 0 0 0 .6 1.4l6.6 6.6a2 2 0 0 0 2.8 0l4.6-4.6a2 2 0 0 0 0-2.8L12.8 5.4a2 2 0 0 0-1.4-.6H5.8a1 1 0 0 0-1 1z"/><path d="M8.7 8.7h.01"/>',
  thumbDown:
    '<path d="M16 13.4 12.4 20c-1.5 0-2.4-1.1-2.1-2.5l.6-2.9H6.4c-1.4 0-2.4-1.3-2-2.6l1.6-5.7a2 2 0 0 1 2-1.5h8z"/><path d="M19.6 13.4H16V4.8h3.6z"/>',
  thumbUp:
    '<path d="M8 10.6 11.6 4c1.5 0 2.4 1.1 2.1 2.5l-.6 2.9h4.5c1.4 0 2.4 1.3 2 2.6l-1.6 5.7a2 2 0 0 1-2 1.5H8z"/><path d="M4.4 10.6H8v8.6H4.4z"/>',
  trash:
    '<path d="M4.8 7h14.4"/><path d="M9.4 7V4.6h5.2V7"/><path d="m6.6 7 .8 12.4h9.2L17.4 7"/><path d="M10.2 10.8v5M13.8 10.8v5"/>',
  tune: '<path d="M4.4 8.4h7M17 8.4h2.6M4.4 15.6h2.7M12.6 15.6h7"/><circle cx="14.2" cy="8.4" r="2.6"/><circle cx="9.8" cy="15.6" r="2.6"/>',
  upward: '<path d="M12 19V5.4M6 11.2l6-6 6 6"/>',
  upload:
    '<path d="M12 15V4.8M7.8 9 12 4.8 16.2 9"/><path d="M4.8 15.6v1.6a2.2 2.2 0 0 0 2.2 2.2h10a2.2 2.2 0 0 0 2.2-2.2v-1.6"/>',
  warning:
    '<path d="M10.7 5.2a1.5 1.5 0 0 1 2.6 0l7 12a1.5 1.5 0 0 1-1.3 2.3H5a1.5 1.5 0 0 1-1.3-2.3z"/><path d="M12 10v3.8M12 16.5h.01"/>',
} as const;

export type IconName = keyof typeof PATHS;
export type IconSize = 12 | 14 | 16 | 18;

/** A further class says what an icon does: "turns" mirrors with the page, "caret" and "chev" open something. */
export const icon = (name: IconName, size: IconSize = 18, extraClass = ""): string =>
  `<svg class="ic${size === 18 ? "" : ` s${size}`}${extraClass && ` ${extraClass}`}" viewBox="0 0 24 24" aria-hidden="true">${PATHS[name]}</svg>`;

/** Each of these always stands at the same kind of place, in one size. */
export const I = {
  search: icon("search"),
  side: icon("side"),
  caret: icon("down", 12, "caret"),
  home: icon("home"),
  trash: icon("trash", 16),
  pen: icon("pen", 16),
  rec: icon("record", 18, "ic-rec"),
  up: icon("thumbUp"),
  down: icon("thumbDown"),
  flag: icon("flag", 14),
  pause: icon("pause", 16),
  play: icon("play", 16),
  chev: icon("down", 14, "chev"),
  check: icon("check", 12),
  meetings: icon("meetings"),
  follow: icon("follow"),
  tune: icon("tune"),
  apple: icon("apple", 18, "pmark"),
  /** In its owner's colours and on its owner's grid. */
  google:
    '<svg class="pmark" viewBox="0 0 48 48" aria-hidden="true"><path fill="#EA4335" d="M24 9.5c3.54 0 6.71 1.22 9.21 3.6l6.85-6.85C35.9 2.38 30.47 0 24 0 14.62 0 6.51 5.38 2.56 13.22l7.98 6.19C12.43 13.72 17.74 9.5 24 9.5z"/><path fill="#4285F4" d="M46.98 24.55c0-1.57-.15-3.09-.38-4.55H24v9.02h12.94c-.58 2.96-2.26 5.48-4.78 7.18l7.73 6c4.51-4.18 7.09-10.36 7.09-17.65z"/><path fill="#FBBC05" d="M10.53 28.59a14.5 14.5 0 0 1 0-9.18l-7.98-6.19a24 24 0 0 0 0 21.56z"/><path fill="#34A853" d="M24 48c6.48 0 11.93-2.13 15.89-5.81l-7.73-6c-2.15 1.45-4.92 2.3-8.16 2.3-6.26 0-11.57-4.22-13.47-9.91l-7.98 6.19C6.51 42.62 14.62 48 24 48z"/></svg>',
} as const;
