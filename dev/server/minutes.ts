import type { EndBody, MinutesBody, MinutesState } from "../../src/client/index.ts";
import { discussedOf, topicsOf } from "../../src/minutes/index.ts";
import { isDefaultTitle, langOf } from "../../src/record/index.ts";
import { minutesOf } from "../language-model/answer.ts";
import { topicsIn } from "../language-model/topics.ts";
import type { Changes } from "./changes.ts";
import { factsOf, idOf, transcriptOf, wordsOf } from "./items.ts";
import type { Access } from "./meeting-access.ts";
import type { People } from "./people.ts";
import type { PersonCall, Routes } from "./route.ts";
import type { Person, Store, StoredMeeting } from "./store.ts";

/** Fewer words than these give no minutes. */
const FEWEST_WORDS = 12;
/** A guest's free meeting ends here. */
const GUEST_SECONDS = 5 * 60;
/** A shorter one was only a sample, and the guest may have another. */
const SAMPLE_SECONDS = 60;

type MinutesDeps = {
  store: Store;
  people: People;
  access: Access;
  changes: Changes;
  /** The minutes are there. */
  written(person: Person, meeting: StoredMeeting): void;
};

/** From End to the minutes, which come a moment after the answer. */
export function createMinutes({ store, people, access, changes, written }: MinutesDeps) {
  let isHeld = false;

  function write(meeting: StoredMeeting): void {
    const person = people.byId(meeting.held.owner);
    if (isHeld || meeting.status !== "summarizing" || !person) return;
    meeting.status = "done";
    const { gate } = access.gateOf(meeting, person);
    const words = wordsOf(meeting);
    Object.assign(meeting, {
      words: words || meeting.words,
      lang: meeting.lang || langOf(transcriptOf(meeting)),
    });
    delete meeting.pending;
    delete meeting.errorCode;
    meeting.error = "";
    if (gate !== "open" && !meeting.held.override) meeting.pending = gate;
    else if (words >= FEWEST_WORDS) {
      meeting.summary = summaryOf(meeting);
      if (meeting.summary.title && isDefaultTitle(meeting.title)) meeting.title = meeting.summary.title;
    } else if (!meeting.summary) {
      meeting.errorCode = "not_enough_speech";
      meeting.error =
        words > 0 ? "Not enough speech for minutes" : "No speech was detected in this recording.";
    }
    written(person, meeting);
    store.saveAccounts();
    changes.meetingChanged(meeting, "summarizing");
  }

  function begin(
    meeting: StoredMeeting,
    { person }: PersonCall,
    { override, ...said }: { override?: true | undefined; elapsed?: number; lang?: string },
  ): MinutesState {
    access.mustBeOpen(meeting, person, override ?? meeting.held.override);
    if (override) meeting.held.override = override;
    const wasStatus = meeting.status;
    Object.assign(meeting, said, { status: "summarizing" });
    meeting.held.paused = false;
    changes.meetingChanged(meeting, wasStatus);
    const state: MinutesState = { status: meeting.status, rev: meeting.rev };
    setImmediate(write, meeting);
    return state;
  }

  const routes: Routes = {
    "POST /v1/meetings/:id/end": (call) => {
      const meeting = access.own(call);
      const { status, rev } = meeting;
      // The answer to an earlier End was lost.
      if (!["recording", "transcribing", "interrupted"].includes(status)) return { status, rev };
      const { elapsed, lang, override } = call.body as EndBody;
      const state = begin(meeting, call, { override, elapsed, ...(lang && { lang }) });
      const { user } = call.person;
      if (user.kind === "guest") {
        if (elapsed < SAMPLE_SECONDS) user.guestMeetingsLeft = 1;
        else user.guestSigninReason = elapsed < GUEST_SECONDS ? "freeMeetingUsed" : "timeLimit";
      }
      return state;
    },
    "POST /v1/meetings/:id/minutes": (call) =>
      begin(access.own(call), call, { override: (call.body as MinutesBody).override }),
    "POST /v1/meetings/:id/graph": (call) => graphOf(access.own(call)),
  };

  return {
    routes,
    hold() {
      isHeld = true;
    },
    /** Also goes on with what a stopped server left undone. */
    release() {
      isHeld = false;
      for (const meeting of store.meetings.values()) write(meeting);
    },
  };
}

/** The minutes by the rules of the language model's stand-in, as their owner answered to what was heard. */
function summaryOf(meeting: StoredMeeting) {
  const { taps } = meeting.held;
  const facts = factsOf(meeting);
  const stands = (text: string) => taps[idOf(text)]?.decision !== "reject";
  const minutes = minutesOf({
    ...facts,
    topics: facts.topics.map((topic) => ({ ...topic, decisions: topic.decisions.filter(stands) })),
    decisions: facts.decisions.filter(({ text }) => stands(text)),
    tasks: facts.tasks
      .filter(({ task }) => stands(task))
      .map((task) => ({ ...task, ...taps[idOf(task.task)]?.edits })),
  });
  const topics = topicsOf(minutes.topics, { maxSec: meeting.elapsed ?? 0 });
  return { ...minutes, topics, topicsDiscussed: discussedOf(topics, []) };
}

/** Which topic each part of the minutes belongs to, by the topic's words in it. */
function graphOf({ summary }: StoredMeeting) {
  const topics = (summary?.tags ?? []).filter((tag) => /^[\p{L}\p{N} -]{2,40}$/u.test(tag)).slice(0, 8);
  if (!summary || topics.length === 0) return {};
  const { topicsDiscussed: discussed, decisions, actionItems } = summary;
  const texts = { discussed, decisions, actions: actionItems?.map(({ task }) => task) };
  const related = topics.slice(1).map((topic) => [topics[0], topic]);
  return { graph: { topics, ...topicsIn(texts, topics), related }, people: {} };
}
