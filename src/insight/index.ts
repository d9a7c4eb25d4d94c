export { applyJudge, LIMIT, marksOf, parseFollowup } from "./followup-card.ts";
export { modeOf, pass } from "./live-cards.ts";
export { liveMode, liveOnly } from "./live-filter.ts";
export { scrubLiveCards } from "./live-forget.ts";
