export { createFinalPass } from "./final-pass.ts";
export { band, kindOf } from "./free-space.ts";
export { Meetings, type MeetingsEvents } from "./meetings.ts";
export type * from "./options.ts";
export { createOwnerTranscribe } from "./owner-transcribe.ts";
export type { MeetingListRow } from "./records.ts";
export type { Remote } from "./remote.ts";
export { storageGuards } from "./storage-guards.ts";
export { silentStopDue } from "./unheard.ts";
