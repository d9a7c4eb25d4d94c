import { audioPieces, type MeetingRecord, pieceProgress } from "../../record/index.ts";

type Fields = Record<string, string | number>;

/** What diagnostics learn of the silence check: ids and numbers, never a word that was said. */
const common = (meeting: MeetingRecord): Fields => ({
  id: meeting.id,
  ...(meeting.server?.id ? { serverId: meeting.server.id } : {}),
  quietS: meeting.mic?.quietS ?? 0,
});

const heard = (meeting: MeetingRecord): Fields => ({
  ...common(meeting),
  floorDb: meeting.mic?.floorDb ?? 0,
  activeS: meeting.mic?.activeS ?? 0,
  segments: audioPieces(meeting).length,
  words: meeting.words,
});

export const keptReport = (meeting: MeetingRecord, via: "voice" | "notification" | "button"): Fields => ({
  ...common(meeting),
  via,
});

/** On what grounds it asked, or ended. */
export const groundsReport = (meeting: MeetingRecord): Fields => ({
  ...heard(meeting),
  peakDb: meeting.mic?.peakDb ?? 0,
  pending: pieceProgress(meeting).pending,
});

/** How much of a recording was speech. */
export const coverageReport = (meeting: MeetingRecord): Fields => ({
  ...heard(meeting),
  elapsed: Math.round(meeting.elapsed),
});
