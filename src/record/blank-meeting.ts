import type { MeetingRecord, MeetingSummary } from "./meeting-record.ts";

/** A finished meeting of which nothing is known. */
export const blankMeeting = (id: string): MeetingRecord => ({
  id,
  title: "",
  date: "",
  startedAt: 0,
  elapsed: 0,
  status: "done",
  sys: null,
  sysError: "",
  segments: [],
  lang: "",
  summary: null,
  error: "",
  words: 0,
  lastSeg: true,
  context: null,
  detect: { auto: false },
});

export const blankSummary = (): MeetingSummary => ({
  title: "",
  topic: "",
  summary: "",
  attendees: [],
  topicsDiscussed: [],
  tags: [],
  decisions: [],
  actionItems: [],
  risks: [],
});
