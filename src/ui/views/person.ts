import { suggestedName } from "../../words/speakers.ts";
import type { MeetingView } from "../state/index.ts";
import { arr, avatar, obj, rows, str, t } from "./toolkit.ts";

type Meeting = Partial<MeetingView>;

/** The mark beside a guessed name is no part of it. */
function bareName(meeting: Meeting, name: string): string {
  const guesses = rows(obj(meeting.speakers).list).map((speaker) => str(speaker.name));
  const isMarked = (guess: string) => [suggestedName(guess, "en"), suggestedName(guess, "ar")].includes(name);
  return guesses.find((guess) => guess && isMarked(guess)) ?? name;
}

/** The whole name of somebody whom the minutes call by the first one, too, where only one person can be meant. */
function wholeName(meeting: Meeting, given: string): string {
  const name = bareName(meeting, given);
  const named = [
    ...arr(meeting.attendees),
    ...rows(meeting.actionItems).map(({ owner }) => owner),
    ...rows(meeting.topics).flatMap(({ speakers }) => arr(speakers)),
    ...arr(obj(meeting.speakers).list).map((speaker) => obj(speaker).name),
  ].map((one) => bareName(meeting, str(one).trim()));
  const wholes = new Set(
    named.filter((one) => one.toLowerCase().startsWith(`${name.trim().toLowerCase()} `)),
  );
  return wholes.size === 1 ? [...wholes][0]! : name;
}

/** One person has one circle in all of the minutes. */
export const personMark = (meeting: Meeting, name: string): string => avatar(wholeName(meeting, name), "sm");

export const personChip =
  (meeting: Meeting) =>
  (name: string): string =>
    `<li class="pchip flat">${personMark(meeting, name)}${t(name)}</li>`;
