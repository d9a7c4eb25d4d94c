export { applyJudge, LIMIT, marksOf, parseFollowup } from "./followup-card.ts";
export { liveMode, liveOnly } from "./live-filter.ts";
