import type { SharedInfo } from "../client/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { SpeakerActions, SpeakersView } from "../ui/index.ts";
import type { Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Speakers = {
  actions: Takes<keyof SpeakerActions>;
  forget?(): void;
  /** Null when the meeting's voices were never told apart. */
  speakersView(meeting: MeetingRecord, shared: SharedInfo | null): SpeakersView | null;
};

/** Who spoke in a meeting, and their names. */
export function createSpeakers(_context: WindowContext): Speakers {
  return { actions: unbuilt(), speakersView: () => null };
}
