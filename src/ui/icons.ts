/** One pen for every icon: 24 units, round ends; the strokes come from the style sheet. */
const PATHS = {
  building:
    '<path d="M6 19.4V6a1.4 1.4 0 0 1 1.4-1.4h6A1.4 1.4 0 0 1 14.8 6v13.4M14.8 10h2.4a1.4 1.4 0 0 1 1.4 1.4v8M4 19.4h16"/><path d="M9 8.6h2.8M9 12h2.8M9 15.4h2.8"/>',
  bulb: '<path d="M9.4 16.6c0-2-2.6-3.2-2.6-6.4a5.2 5.2 0 0 1 10.4 0c0 3.2-2.6 4.4-2.6 6.4z"/><path d="M10.2 19.8h3.6"/>',
  calendar:
    '<rect x="4.6" y="6" width="14.8" height="13.4" rx="3"/><path d="M4.6 10.4h14.8M8.6 4v3.6M15.4 4v3.6"/>',
  check: '<path d="m5.5 12.4 4.2 4.2 8.8-9"/>',
  clock: '<circle cx="12" cy="12" r="8"/><path d="M12 7.6V12l2.9 1.8"/>',
  folder:
    '<path d="M4.6 8.2a2 2 0 0 1 2-2h3.2l2 2.2h5.6a2 2 0 0 1 2 2v6.4a2 2 0 0 1-2 2H6.6a2 2 0 0 1-2-2z"/>',
  globe:
    '<circle cx="12" cy="12" r="8.2"/><path d="M3.8 12h16.4M12 3.8c2.3 2.3 3.4 5.1 3.4 8.2s-1.1 5.9-3.4 8.2c-2.3-2.3-3.4-5.1-3.4-8.2S9.7 6.1 12 3.8z"/>',
  lines: '<path d="M5 7h14M5 12h9M5 17h5"/>',
  microphone:
    '<rect x="9" y="4" width="6" height="10.4" rx="3"/><path d="M5.8 11.8a6.2 6.2 0 0 0 12.4 0M12 18v2.4"/>',
  person: '<circle cx="12" cy="8.6" r="3.7"/><path d="M4.9 19.4c.8-3.5 3.6-5.3 7.1-5.3s6.3 1.8 7.1 5.3"/>',
  search: '<circle cx="10.5" cy="10.5" r="6.2"/><path d="m15.2 15.2 4.6 4.6"/>',
  sound: '<path d="M4.6 10.4v3.2M8.3 7.6v8.8M12 5v14M15.7 8.4v7.2M19.4 10.4v3.2"/>',
  stop: '<rect class="solid" x="6.5" y="6.5" width="11" height="11" rx="2.4"/>',
  tag: '<path d="M4.8 5.8v5.6a2 2 0 0 0 .6 1.4l6.6 6.6a2 2 0 0 0 2.8 0l4.6-4.6a2 2 0 0 0 0-2.8L12.8 5.4a2 2 0 0 0-1.4-.6H5.8a1 1 0 0 0-1 1z"/><path d="M8.7 8.7h.01"/>',
  trash:
    '<path d="M4.8 7h14.4"/><path d="M9.4 7V4.6h5.2V7"/><path d="m6.6 7 .8 12.4h9.2L17.4 7"/><path d="M10.2 10.8v5M13.8 10.8v5"/>',
  warning:
    '<path d="M10.7 5.2a1.5 1.5 0 0 1 2.6 0l7 12a1.5 1.5 0 0 1-1.3 2.3H5a1.5 1.5 0 0 1-1.3-2.3z"/><path d="M12 10v3.8M12 16.5h.01"/>',
} as const;

export type IconName = keyof typeof PATHS;

export const icon = (name: IconName, size: 12 | 14 | 16 | 18 = 18): string =>
  `<svg class="ic${size === 18 ? "" : ` s${size}`}" viewBox="0 0 24 24" aria-hidden="true">${PATHS[name]}</svg>`;
