/** Tib, the fox of the notice pill: how he looks while a rewrite runs, when it is done, and when it failed. */
type Mood = "work" | "joy" | "fail";

const EYES: Record<Mood, string> = {
  work: '<ellipse cx="12.4" cy="17.3" rx="1.4" ry="1.7"/><ellipse cx="20.4" cy="17.3" rx="1.4" ry="1.7"/>',
  joy: '<path fill="none" stroke="#1A1916" stroke-width="1.3" stroke-linecap="round" d="M10.2 17.8q1.7-2.2 3.4 0M18.4 17.8q1.7-2.2 3.4 0"/>',
  fail: '<ellipse cx="11.9" cy="17.9" rx="1.3" ry="1.5"/><ellipse cx="20.1" cy="17.9" rx="1.3" ry="1.5"/><path fill="none" stroke="#1A1916" stroke-width="1.3" stroke-linecap="round" d="m9.8 15 3.2-1.1M22.2 15 19 13.9"/>',
};
const MOUTH: Record<Mood, string> = {
  work: "M14.9 24.2q1.1.7 2.2 0",
  joy: "M13.8 23.8q2.2 2.3 4.4 0",
  fail: "M14.6 25q1.4-1.2 2.8 0",
};
const SIGN: Record<Mood, string> = {
  work: "",
  joy: '<path fill="#7FCFA4" d="M31.6 6.2c.4 2.4 1.2 3.2 3.6 3.6-2.4.4-3.2 1.2-3.6 3.6-.4-2.4-1.2-3.2-3.6-3.6 2.4-.4 3.2-1.2 3.6-3.6z"/>',
  fail: '<path fill="none" stroke="#FF6A60" stroke-width="2.4" stroke-linecap="round" d="M32 6.8v4.6M32 15h.01"/>',
};

export const fox = (mood: Mood): string =>
  [
    '<svg class="tib" viewBox="0 0 36 32" aria-hidden="true">',
    '<g class="ears"><path fill="#E6C294" d="M6.6 15.5 4.3 4.3c-.2-1.1 1-1.8 1.8-1.1l7.6 6.6zM25.4 15.5l2.3-11.2c.2-1.1-1-1.8-1.8-1.1l-7.6 6.6z"/><path fill="#A8703F" d="M7.9 12.4 6.6 6.3l4.2 3.7zM24.1 12.4l1.3-6.1-4.2 3.7z"/></g>',
    '<path fill="#E6C294" d="M16 8.4c6.1 0 10.2 3.8 10.2 8.6 0 4.7-4.4 8.9-10.2 11.4C10.2 25.9 5.8 21.7 5.8 17c0-4.8 4.1-8.6 10.2-8.6z"/>',
    '<path fill="#FFF4E2" d="M16 28.4c-4-1.7-7.3-4.3-9-7.3 2.7.7 6-.3 9-3.5 3 3.2 6.3 4.2 9 3.5-1.7 3-5 5.6-9 7.3z"/>',
    `<g fill="#1A1916"><g class="eyes">${EYES[mood]}</g><path d="M14.7 21.5h2.6c.4 0 .6.5.3.8l-1.2 1.1a.6.6 0 0 1-.8 0l-1.2-1.1c-.3-.3-.1-.8.3-.8z"/></g>`,
    `<path fill="none" stroke="#1A1916" stroke-width="1.3" stroke-linecap="round" d="${MOUTH[mood]}"/>`,
    SIGN[mood],
    "</svg>",
  ].join("");
