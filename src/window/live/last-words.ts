import type { Me } from "../../client/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { Actions, LiveScreenView, Unsaved } from "../../ui/index.ts";

type Answer = Actions["action"];

type LastWordsDeps = {
  liveView(meeting: MeetingRecord): Pick<LiveScreenView, "cards" | "needsAction">;
  /** What stands typed in the window now. */
  unsaved(): Unsaved;
  me(): Me | null;
  answer(answer: Answer): unknown;
};

/**
 * An owner or a date that stands typed in a task's card when the meeting ends goes into the minutes with the task, also
 * when the window was closed meanwhile.
 */
export function createLastWords({ liveView, unsaved, me, answer }: LastWordsDeps) {
  /** Cards that were answered here. They still ask until the server has taken the answer. */
  const answered = new Set<string>();

  const note = ({ meetingId, actionId }: Partial<Answer>) => void answered.add(`${meetingId}|${actionId}`);

  return {
    answered: note,
    tell(meeting: MeetingRecord): void {
      const { whose, words } = unsaved();
      const person = me()?.user.id;
      // The person who typed has signed out, and another one has signed in.
      if (person && whose && person !== whose) return;
      const { cards, needsAction } = liveView(meeting);
      const open = needsAction.filter(({ state }) => (state ?? "open") === "open");
      const edited = (cards ?? open).flatMap(({ id }): Answer[] => {
        const fields = ["owner", "due"].flatMap((name) => {
          const keys = ["card", "task"].map((kind) => `meeting|${meeting.id}|${kind}-${id}|edits.${name}`);
          const typed = keys.map((key) => words[key]?.trim()).find(Boolean);
          // An emptied field changes nothing.
          return typed ? [[name, typed]] : [];
        });
        if (!id || fields.length === 0 || answered.has(`${meeting.id}|${id}`)) return [];
        const edits = Object.fromEntries(fields);
        return [{ meetingId: meeting.id, actionId: id, decision: "confirm", edits }];
      });
      for (const one of edited) {
        note(one);
        answer(one);
      }
    },
  };
}
