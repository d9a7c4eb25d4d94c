import { firstWords } from "../../base/first-words.ts";
import type { MeetingView, OrganisationView } from "../state/index.ts";

/* Small questions about minutes: whether there is anything to share, where a row begins, what a folded topic shows. */

/** Tags and follow-ups alone are nothing that could be exported or shared. */
export const hasBody = (meeting: MeetingView): boolean =>
  meeting.summary !== "" ||
  [
    meeting.decisions,
    meeting.actionItems,
    meeting.attendees,
    meeting.topicsDiscussed,
    meeting.topics,
    meeting.risks,
  ].some((list) => list.length > 0);

export const isQuestion = (text: string): boolean => /[?؟]\s*$/.test(text);

/** Most of these are Arabic: their row begins on the right. */
export function rtlShare(list: readonly string[]): boolean {
  const arabic = list.filter((text) => /[\u0590-\u08ff]/.test(text) && !/[A-Za-z]/.test(text));
  return arabic.length > list.length / 2;
}

/** What a folded topic shows: its first sentence, or its beginning when that is too long for one line. */
export function firstLine(text: string): string {
  const line = text.trim().replace(/\s+/g, " ");
  // White space must follow: a full stop inside 1.2 ends nothing.
  const sentence = /^.*?[.!?؟](?=\s|$)/.exec(line)?.[0];
  if (sentence && sentence.length <= 160) return sentence;
  return firstWords(line, 140);
}

/** The key under which the page remembers a topic as open. */
export const topicKey = (meetingId: string, index: number): string => `${meetingId}:${index}`;

/** The account's organisation that a meeting belongs to. */
export const findOrg = (
  organisations: readonly OrganisationView[],
  { orgId, orgName }: MeetingView,
): OrganisationView | undefined =>
  organisations.find(({ id }) => id === orgId) ?? organisations.find(({ name }) => name === orgName);
