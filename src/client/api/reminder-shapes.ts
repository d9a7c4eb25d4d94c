/** What the person can set about reminders of tasks. */
export type ReminderSettings = {
  enabled: boolean;
  digest: boolean;
  /** Clock times, as 22:00. */
  quietStart: string;
  quietEnd: string;
};

/** The account's rules, as the server gives them to everyone. Clock times are texts: 22:00. */
export type RemindersConfig = {
  enabled: boolean;
  auto: boolean;
  maxPerDay: number;
  quietStart: string;
  quietEnd: string;
  /** One notification in the morning for the whole day. */
  digest: boolean;
  workStart: string;
  workEnd: string;
  /** 0 is Sunday. */
  workDays: number[];
  /** One notification for each task. */
  singles: boolean;
};

/** What the person has set. */
export type PersonSettings = ReminderSettings & { updatedAt: string | null };
