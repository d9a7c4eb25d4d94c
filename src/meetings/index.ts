export { defaultTitle, isDefaultTitle } from "./default-title.ts";
export { Meetings, type MeetingsEvents } from "./meetings.ts";
export type * from "./options.ts";
export type { MeetingListRow } from "./records.ts";
export type { LinkRelation, Remote } from "./remote.ts";
