export { Meetings, type MeetingsEvents } from "./meetings.ts";
export type * from "./options.ts";
export type { MeetingListRow } from "./records.ts";
export type { Remote } from "./remote.ts";
