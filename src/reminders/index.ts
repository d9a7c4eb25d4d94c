export type { OpenReminder, ReminderNote } from "./notes.ts";
export { createReminders, type Reminders } from "./scheduler.ts";
