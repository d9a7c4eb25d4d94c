export type { OpenReminder, ReminderNote } from "./notes.ts";
export { createReminders } from "./scheduler.ts";
