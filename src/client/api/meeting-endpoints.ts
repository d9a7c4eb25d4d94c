import { oneOf } from "../../base/one-of.ts";
import type {
  AudioQuery,
  EndBody,
  FoundMeeting,
  LiveState,
  Meeting,
  MeetingCreateBody,
  MeetingImportBody,
  MeetingList,
  MeetingPatch,
  MeetingQuery,
  MinutesBody,
  MinutesState,
  RecapBody,
  RecapResponse,
  RecordingStart,
  RecordingUpload,
  SegmentAck,
  SegmentAnswer,
  SegmentBatch,
  SegmentBody,
  SharedToo,
  Weave,
} from "./meeting-shapes.ts";
import { longPollMs, path, type Requests, whole } from "./requests.ts";

const SHARED: readonly SharedToo[] = ["me", "include"];

/** With `waitS` the server holds the answer until the revision has grown past `rev`, or the wait is over. */
export type Wait = { waitS?: number; rev?: number };
type UploadOptions = { timeoutMs?: number; signal?: AbortSignal };

export function meetingEndpoints({ send, record, list }: Requests) {
  return {
    listMeetings: (query: MeetingQuery = {}) =>
      list<MeetingList>({
        method: "GET",
        path: "/v1/meetings",
        query: {
          orgId: query.orgId,
          status: query.status,
          updatedSince: query.updatedSince,
          cursor: query.cursor,
          limit: query.limit,
          group: query.group,
          series: query.series,
          forMe: query.forMe ? "true" : undefined,
          person: query.person,
          from: query.from,
          to: query.to,
          facets: query.facets?.join(","),
          timezone: query.timezone,
          shared: oneOf(SHARED, query.shared),
        },
      }),
    searchMeetings: (search: { query: string; orgId?: string; limit?: number; shared?: SharedToo }) =>
      list<{ items: FoundMeeting[] }>({
        method: "POST",
        path: "/v1/meetings/search",
        body: {
          query: search.query,
          orgId: search.orgId || undefined,
          limit: search.limit || undefined,
          shared: oneOf(SHARED, search.shared),
        },
      }),

    createMeeting: (meeting: MeetingCreateBody) =>
      record<Meeting>({ method: "POST", path: "/v1/meetings", body: meeting, about: meeting.id }),
    importMeeting: (id: string, meeting: MeetingImportBody) =>
      record<MinutesState>({
        method: "PUT",
        path: path`/v1/meetings/${id}/import`,
        body: meeting,
        about: id,
      }),
    getMeeting: (id: string, { include, waitS, rev }: Wait & { include?: "transcript" } = {}) =>
      record<Meeting>({
        method: "GET",
        path: path`/v1/meetings/${id}`,
        query: { include, wait: waitS, rev },
        timeoutMs: longPollMs(waitS),
      }),
    updateMeeting: (id: string, patch: MeetingPatch) =>
      send({
        method: "PATCH",
        path: path`/v1/meetings/${id}`,
        body: patch,
        ...((patch.title || patch.context) && { about: id }),
      }),
    /** "discard" only when the application threw the recording away itself, never for the person's own delete. */
    deleteMeeting: (id: string, reason?: "discard") =>
      send({
        method: "DELETE",
        path: path`/v1/meetings/${id}`,
        query: { reason: oneOf(["discard"], reason) },
      }),

    putSegment: (id: string, seq: number, segment: SegmentBody) =>
      record<SegmentAnswer>({
        method: "PUT",
        path: path`/v1/meetings/${id}/segments/${whole(seq)}`,
        body: segment,
        about: id,
      }),
    putSegments: (id: string, batch: SegmentBatch) =>
      send({ method: "POST", path: path`/v1/meetings/${id}/segments`, body: batch, about: id }),
    /** `pcm` is the piece's sound: 16-bit mono at 16 kHz, without a header. */
    putSegmentAudio: (
      id: string,
      seq: number,
      { lang, langHint, t0, dur, elapsed }: AudioQuery,
      pcm: Uint8Array,
      options: UploadOptions = {},
    ) =>
      record<SegmentAck>({
        method: "PUT",
        path: path`/v1/meetings/${id}/segments/${whole(seq)}/audio`,
        query: { lang, langHint, t0: t0 ?? 0, dur: dur?.toFixed(3), elapsed },
        raw: { contentType: "audio/L16;rate=16000", data: pcm },
        about: id,
        ...options,
      }),

    getLive: (id: string, { waitS, rev }: Wait = {}) =>
      record<LiveState>({
        method: "GET",
        path: path`/v1/meetings/${id}/live`,
        query: { wait: waitS, rev },
        timeoutMs: longPollMs(waitS),
      }),
    endMeeting: (id: string, end: EndBody) =>
      record<MinutesState>({ method: "POST", path: path`/v1/meetings/${id}/end`, body: end, about: id }),
    regenerateMinutes: (id: string, options: MinutesBody = {}) =>
      record<MinutesState>({
        method: "POST",
        path: path`/v1/meetings/${id}/minutes`,
        body: options,
        about: id,
      }),
    weaveMeeting: (id: string, known: { known?: string[]; people?: unknown[] } = {}) =>
      record<Weave>({ method: "POST", path: path`/v1/meetings/${id}/graph`, body: known, about: id }),
    draftRecap: (id: string, { audience, lang, regenerate }: RecapBody = {}) =>
      record<RecapResponse>({
        method: "POST",
        path: path`/v1/meetings/${id}/recap`,
        body: { audience: audience?.slice(0, 120) || undefined, lang, regenerate },
        about: id,
      }),
    /** Without a name the speaker loses it. A guessed name that is saved as it stands is confirmed. */
    putSpeakerName: (id: string, key: string, name: string | null) =>
      record<Meeting>({
        method: "PUT",
        path: path`/v1/meetings/${id}/speakers/${key}`,
        body: { name: name?.trim().slice(0, 60) || null },
        about: id,
      }),

    getRecordingUpload: (id: string) =>
      record<RecordingUpload>({ method: "GET", path: path`/v1/meetings/${id}/recording` }),
    startRecordingUpload: (id: string, recording: RecordingStart) =>
      record<RecordingUpload>({
        method: "POST",
        path: path`/v1/meetings/${id}/recording`,
        body: recording,
        about: id,
      }),
    /** `offset` is the number of bytes that the server already holds. */
    putRecordingChunk: (id: string, offset: number, chunk: Uint8Array, options: UploadOptions = {}) =>
      record<RecordingUpload>({
        method: "PUT",
        path: path`/v1/meetings/${id}/recording`,
        query: { offset: Math.max(0, whole(offset)) },
        raw: { contentType: "application/octet-stream", data: chunk },
        about: id,
        timeoutMs: options.timeoutMs ?? 120_000,
        signal: options.signal,
      }),
  };
}
