export * from "./followup-card.ts";
export * from "./meeting-record.ts";
export * from "./transcript.ts";
