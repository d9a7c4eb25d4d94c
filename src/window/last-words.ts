import type { Actions, UiState, Unsaved } from "../ui/index.ts";

type Answer = Actions["action"];

/**
 * Whoever types an owner into a task and lets the meeting end means it: the task goes into the minutes with it, also
 * when the window was closed meanwhile.
 */
export function createLastWords(answer: (answer: Answer) => void) {
  const told = new Set<string>();
  /** A native card stays until the server has taken its answer. */
  const answered = new Set<string>();
  let live: UiState["live"] = null;

  return {
    answered: ({ meetingId, actionId }: Partial<Answer>) => void answered.add(`${meetingId}|${actionId}`),
    heed({ live: now, me }: UiState, { whose, words }: Unsaved): void {
      const before = live;
      live = now;
      if (!before) return;
      const isGone = now?.meetingId !== before.meetingId;
      const isFurther = now?.status !== "recording" && now?.status !== before.status;
      // The minutes are begun once all is transcribed; until they are there, the cards can still be changed.
      if (!isGone && !isFurther) return;
      if (me && whose && me.user.id !== whose) return;
      const { meetingId, cards, needsAction } = before;
      const open = needsAction.filter(({ state }) => (state ?? "open") === "open");
      for (const { id } of cards ?? open) {
        const fields = ["owner", "due"].flatMap((name) => {
          const keys = ["card", "task"].map((kind) => `meeting|${meetingId}|${kind}-${id}|edits.${name}`);
          const typed = keys.map((key) => words[key]?.trim()).find(Boolean);
          // An emptied field changes nothing.
          return typed ? [[name, typed]] : [];
        });
        if (!id || fields.length === 0 || answered.has(`${meetingId}|${id}`)) continue;
        const last: Answer = {
          meetingId,
          actionId: id,
          decision: "confirm",
          edits: Object.fromEntries(fields),
        };
        const key = JSON.stringify(last);
        if (told.has(key)) continue;
        told.add(key);
        answer(last);
      }
    },
  };
}
