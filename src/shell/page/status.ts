import { clockOf, dur, type MeetingRecord, piecesOf } from "../../record/index.ts";
import { capsuleWords } from "../../words/capsule.ts";

type StatusPill = {
  label: string;
  sub: string;
  button?: { action: "stop" | "resume"; label: string };
};

/** What the pill at the top of the page says about the meeting. */
export function statusPill(meeting: MeetingRecord): StatusPill {
  const pieces = piecesOf(meeting);
  const again = { action: "resume", label: "Process again" } as const;
  switch (meeting.status) {
    case "recording": {
      const lines = pieces.reduce((sum, piece) => sum + piece.lines.length, 0);
      return {
        label: meeting.paused ? capsuleWords().paused : "Recording",
        sub: `${clockOf(meeting.elapsed)} · ${lines} ${lines === 1 ? "line" : "lines"} so far`,
        button: { action: "stop", label: "Stop" },
      };
    }
    case "transcribing": {
      const finished = pieces.filter(({ status }) => status === "done" || status === "error").length;
      return { label: "Transcribing", sub: `${finished} of ${pieces.length} parts` };
    }
    case "summarizing":
      return { label: "Writing the minutes", sub: "" };
    case "done":
      return {
        label: "Ready",
        sub: `${meeting.words.toLocaleString("en")} ${meeting.words === 1 ? "word" : "words"} · ${dur(meeting.elapsed)}`,
      };
    case "error":
      return { label: "Something went wrong", sub: "", button: again };
    case "interrupted":
      return { label: "Recording was interrupted", sub: "your audio is saved", button: again };
    default:
      return { label: meeting.status, sub: "" };
  }
}

export const canDelete = ({ status }: MeetingRecord): boolean =>
  status === "done" || status === "error" || status === "interrupted";
