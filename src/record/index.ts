export * from "./capsule.ts";
export * from "./default-title.ts";
export * from "./followup-card.ts";
export * from "./gap-marker.ts";
export * from "./meeting-links.ts";
export * from "./meeting-record.ts";
export * from "./transcript.ts";
export * from "./work-context.ts";
