export { type Analytics, createAnalytics } from "./analytics.ts";
export { sharesUsage } from "./analytics-events.ts";
export { createCaptureWatchdog } from "./capture-watchdog.ts";
export { errorCode, TRIGGERS, type Trigger } from "./codes.ts";
export { createDiag, type Diag, type EmitDiag } from "./diagnostics.ts";
export type { DiagUploadBody } from "./upload-queue.ts";
export { writingEvent } from "./writing-event.ts";
