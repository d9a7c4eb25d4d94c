/** Somebody who may read a meeting's minutes, or whom the share sheet offers. */
type Person = { kind: "member" | "email"; name: string | null; email: string | null };
export type Share = Person & { id: string };
export type ShareList = { items: Share[]; limit: number | null; outsideAllowed: boolean };
/** Exactly one way to name the person. */
export type ShareBody = { ref: string } | { userId: string } | { email: string; resend?: true };
export type ShareSuggestion = Person & { ref: string; inMeeting: boolean; recentId: string | null };
export type ShareSuggestions = Record<"recent" | "colleagues" | "attendees", ShareSuggestion[]>;
