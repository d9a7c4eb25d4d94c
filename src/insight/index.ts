export { find } from "./find-meeting.ts";
export { pass } from "./live-cards.ts";
export { createFollowupMaker } from "./make-followup.ts";
export { memoryRules } from "./meeting-memory.ts";
export { retag } from "./retag.ts";
export { applyWeave } from "./weave.ts";
export { weave, weaveOne } from "./weave-meetings.ts";
