import type { Notice } from "./application.ts";

export type Moment = {
  at: number;
  what:
    | "start"
    | "record"
    | "stop"
    | "end"
    | "pause"
    | "resume"
    | "offline"
    | "online"
    | "sleep"
    | "wake"
    | "kill"
    | "continue"
    | "full"
    | "free";
};

/** A notice comes a little after what it speaks of. */
const SOON_MS = 20_000;

/** What makes each notice true: one of these moments shortly before it, or at any time before it. */
const TRUE_AFTER: [RegExp, { soon?: Moment["what"][]; ever?: Moment["what"][] }][] = [
  [/^Kavo notifications/, { ever: ["start"] }],
  [/^Meeting saved\b(?!: (short|no speech))/, { ever: ["stop"] }],
  [/^Meeting ended/, { soon: ["stop"] }],
  [/minutes are ready/i, { ever: ["stop"] }],
  [/^Paused|meeting is paused/i, { soon: ["pause"] }],
  [/^Recording resumed/, { soon: ["resume", "wake", "continue"] }],
  [/^Obsidian vaults ready/, { ever: ["start"] }],
  [/out of storage|could not be saved/, { soon: ["full"] }],
];

/** The notices of which nothing that happened makes a truth. */
export function checkNotices(notices: Notice[], moments: Moment[]): { at: number; why: string }[] {
  return notices.flatMap(({ at, title, body }) => {
    const rule = TRUE_AFTER.find(([pattern]) => pattern.test(`${title} ${body}`));
    const isAfter = (what: Moment["what"], ms: number) =>
      moments.some((moment) => moment.what === what && moment.at <= at + 1000 && at - moment.at < ms);
    const { soon = [], ever = [] } = rule?.[1] ?? {};
    const isTrue =
      soon.some((what) => isAfter(what, SOON_MS)) ||
      ever.some((what) => isAfter(what, Number.POSITIVE_INFINITY));
    return isTrue ? [] : [{ at, why: `“${title}” ${body}: nothing that happened makes this true` }];
  });
}
