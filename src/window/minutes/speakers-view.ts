import type { SharedInfo } from "../../client/index.ts";
import { serverPieces } from "../../minutes/index.ts";
import { type MeetingRecord, piecesOf, type Speaker } from "../../record/index.ts";
import type { SpeakersView } from "../../ui/index.ts";
import { cleanName, isKey } from "../../words/speakers.ts";
import type { RemoteMeeting } from "./remote-meeting.ts";

const MOST_INVITEES = 12;
const QUOTES_EACH = 3;
/** By a shorter line no speaker is recognised. */
const SHORTEST_QUOTE = 12;
const LONGEST_QUOTE = 140;

type Meeting = MeetingRecord & Partial<Pick<RemoteMeeting, "inviteesRemote">>;

/** Who spoke in a meeting; null when nobody told the voices apart. */
export function speakersView(meeting: Meeting, shared: SharedInfo | null): SpeakersView | null {
  const { speakers } = meeting;
  if (!speakers) return null;
  const { state, pending } = speakers;
  const isOver = state === "done" || state === "failed";
  if (state === "uploading" || state === "processing" || (pending && !isOver))
    return shared ? null : { state: "preparing", list: [], canName: false, invitees: [], quotes: {} };

  const list = (speakers.list ?? []).filter(({ key }) => isKey(key)).map(speakerOf);
  if (state !== "done" || list.length === 0) return null;
  const canName = !shared && Boolean(meeting.server?.id);
  return {
    state: "ready",
    list,
    canName,
    invitees: canName ? inviteesOf(meeting, list) : [],
    quotes: canName ? quotesOf(meeting) : {},
  };
}

function speakerOf({ key, name: given, auto }: Speaker): Speaker {
  const name = cleanName(given);
  return { key, ...(name && { name, ...(auto === true && { auto }) }) };
}

/** Names to offer: those of the invitation, without bare addresses. */
function inviteesOf({ context, inviteesRemote = [] }: Meeting, list: Speaker[]): SpeakersView["invitees"] {
  const invited = (context?.calendarEvent?.attendees ?? []).map(({ name }) => name);
  const names = new Map<string, string>();
  for (const name of [...invited, ...inviteesRemote].map(cleanName)) {
    const folded = name.toLowerCase();
    if (name && !name.includes("@") && !names.has(folded)) names.set(folded, name);
  }
  const taken = new Set(list.map(({ name }) => name?.toLowerCase()));
  return [...names].slice(0, MOST_INVITEES).map(([folded, name]) => ({ name, taken: taken.has(folded) }));
}

/** Some lines of each speaker, by which the person can tell who it is. */
function quotesOf(meeting: Meeting): SpeakersView["quotes"] {
  const quotes: SpeakersView["quotes"] = {};
  const lines = (serverPieces(meeting) ?? piecesOf(meeting)).flatMap((piece) => piece.lines);
  for (const { sp, text } of lines) {
    if (!isKey(sp) || !text) continue;
    quotes[sp] ??= [];
    const said = text.replace(/\s+/g, " ").trim();
    if (said.length < SHORTEST_QUOTE || quotes[sp].length >= QUOTES_EACH) continue;
    quotes[sp].push(said.length > LONGEST_QUOTE ? `${said.slice(0, LONGEST_QUOTE - 1).trimEnd()}…` : said);
  }
  return quotes;
}
