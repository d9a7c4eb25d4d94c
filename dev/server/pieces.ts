import type { SegmentBatch, SegmentBody } from "../../src/client/index.ts";
import { parseWhisper } from "../../src/speech/parse-whisper.ts";
import { pieceForm } from "../../src/speech/whisper-engine.ts";
import type { Changes } from "./changes.ts";
import type { Access } from "./meeting-access.ts";
import { recorded } from "./meetings.ts";
import { type PersonCall, Refusal, type Routes } from "./route.ts";
import type { Piece, StoredMeeting } from "./store.ts";

export const PIECE_LIMITS = { maxBytes: 2 * 1024 * 1024, maxSeconds: 60 };
const BATCH = 500;

type PieceDeps = { access: Access; changes: Changes; speech: string | undefined };

/** The transcript, piece by piece: as text, or as sound that is read here. */
export function pieceRoutes({ access, changes, speech }: PieceDeps): Routes {
  function take(meeting: StoredMeeting, seq: string | number, { elapsed, ...piece }: SegmentBody | Piece) {
    const wasStatus = meeting.status;
    const { pieces } = meeting.held;
    const isTaken = outranks(piece, pieces[Number(seq)]);
    if (isTaken) pieces[Number(seq)] = piece;
    if (elapsed !== undefined) recorded(meeting, elapsed);
    return { isTaken, wasStatus };
  }

  function keep(meeting: StoredMeeting, wasStatus: StoredMeeting["status"]) {
    changes.meetingChanged(meeting, wasStatus);
    return { rev: meeting.rev, live: { allowed: meeting.status === "recording", nextPassInMs: 0 } };
  }

  function growing(call: PersonCall): StoredMeeting {
    const meeting = access.own(call);
    access.mustBeOpen(meeting, call.person, meeting.held.override);
    if (!["recording", "transcribing", "interrupted"].includes(meeting.status))
      throw new Refusal(409, "conflict", { status: meeting.status });
    return meeting;
  }

  return {
    "PUT /v1/meetings/:id/segments/:seq": (call) => {
      const meeting = growing(call);
      const { wasStatus } = take(meeting, call.params.seq!, call.body as SegmentBody);
      return keep(meeting, wasStatus);
    },

    "POST /v1/meetings/:id/segments": (call) => {
      const meeting = access.own(call);
      const { segments, override } = call.body as SegmentBatch;
      if (segments.length > BATCH) throw new Refusal(413, "too_large");
      access.mustBeOpen(meeting, call.person, override ?? meeting.held.override);
      for (const { seq, ...piece } of segments) take(meeting, seq, piece);
      return keep(meeting, meeting.status);
    },

    "PUT /v1/meetings/:id/segments/:seq/audio": async (call) => {
      if (!speech) throw new Refusal(501, "not_configured");
      growing(call);
      const { lang, langHint, t0, elapsed } = call.query;
      const seconds = call.raw.length / 32_000;
      if (call.raw.length > PIECE_LIMITS.maxBytes || seconds > PIECE_LIMITS.maxSeconds)
        throw new Refusal(413, "too_large");
      const heard = await hear(speech, call.raw, lang ?? "auto").catch(() => {
        throw new Refusal(502, "service_unavailable");
      });
      const start = Number(t0 ?? 0);
      const segment = {
        lang: heard.lang || lang || langHint || "",
        lines: heard.lines.map(({ t, text }) => ({ t: start + t, text })),
      };
      // The meeting may have ended while the piece was read.
      const meeting = growing(call);
      const piece: Piece = {
        ...segment,
        t0: start,
        dur: seconds,
        engine: "server",
        own: true,
        ...(elapsed && { elapsed: Number(elapsed) }),
      };
      const { isTaken, wasStatus } = take(meeting, call.params.seq!, piece);
      return { segment, applied: isTaken, ...keep(meeting, wasStatus) };
    },
  };
}

async function hear(speech: string, pcm: Uint8Array, language: string) {
  const answer = await fetch(`${speech}/inference`, { method: "POST", body: pieceForm(pcm, language) });
  return parseWhisper(await answer.json());
}

/** The better text stays, whichever came first. An empty one in the server's name takes back what was said. */
function outranks(piece: Piece, known: Piece | undefined): boolean {
  const isTakenBack = piece.engine === "server" && piece.lines.length === 0;
  return !known || isTakenBack || rankOf(piece) >= rankOf(known);
}

const rankOf = ({ own, rank }: Piece) => (own ? 2 : rank === "device-turbo" ? 1 : 0);
