import { ApiError } from "../../client/index.ts";
import type { SpeakerActions } from "../../ui/index.ts";
import { cleanName, isKey } from "../../words/speakers.ts";
import type { Arrived, Takes, WindowContext } from "../context.ts";
import { need, Refused } from "../notices.ts";
import { remoteMeeting } from "./remote-meeting.ts";

export type Speakers = { actions: Takes<keyof SpeakerActions> };

/** The speakers' names, as the meeting's owner gives them. */
export function createSpeakers(context: WindowContext): Speakers {
  const { client, screen, slices } = context;
  const { api, bridge } = client;

  async function nameSpeaker(payload: Arrived<SpeakerActions["speaker:name"]>) {
    need(payload, "key");
    const { key } = payload;
    const id = context.meetingOf(payload);
    if (!id) throw new Refused("not_found");
    slices.sharing.refuseShared(id);
    if (!isKey(key)) throw new Refused("bad_request");
    const name = cleanName(payload.name) || null;

    const own = slices.minutes.recordOf(id);
    if (own) {
      const named = await bridge.nameSpeaker(own.id, key, name);
      if (!named?.ok) throw new ApiError(named?.error ?? "not_found");
    } else if (screen.remote?.id === id) {
      const meeting = await api.putSpeakerName(id, key, name);
      // Other minutes may be on screen by now.
      if (meeting.id === id && screen.remote?.id === id) screen.remote = remoteMeeting(context, meeting);
    } else throw new Refused("not_found");
    return { ok: true };
  }

  return { actions: { "speaker:name": nameSpeaker } };
}
