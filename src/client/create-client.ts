import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import type { LogFields, LogLevel } from "../base/log.ts";
import type { Desktop } from "../desktop/index.ts";
import type { Meetings } from "../meetings/index.ts";
import type { Me } from "./api/account-shapes.ts";
import { type ApiOptions, createApi } from "./api/create-api.ts";
import { createBridge } from "./bridge/bridge.ts";
import { createMinutesMapping } from "./mapping/minutes.ts";
import { createOnTime } from "./ontime/ontime.ts";
import { createTokenStore } from "./session/token-store.ts";
import { createSpeakersProgress } from "./speakers/speakers-progress.ts";
import { createSpeakersUpload } from "./speakers/speakers-upload.ts";
import { createEvents } from "./streams/events.ts";
import type { SttFacts } from "./transcription/stt-switch.ts";

type ClientOptions = Omit<ApiOptions, "tokens"> & {
  /** Where the client keeps its files. */
  folder: string;
  keyStore: Desktop["keyStore"];
  store: Meetings;
  /** Decides whether the server may read sound. */
  stt: SttFacts;
  report(event: string, fields: LogFields, level?: LogLevel): void;
  /** A guest needs an account to go on; the reason is the server's word, where there is one. */
  onSigninRequired(reason?: string): void;
  /** A guest's short try did not use up the free meeting. */
  onSampleKept(): void;
};

export type Client = ReturnType<typeof createClient>;

/** All that one run says to the maker's server, around the one copy of the account's record. Nothing is sent yet. */
export function createClient(options: ClientOptions) {
  const { folder, store, clock, log, report } = options;
  const file = (name: string) => join(folder, name);
  let me: Me | null = null;
  const getMe = () => me;
  const setMe = (next: Me | null): void => {
    me = next;
  };

  const tokens = createTokenStore({
    file: file("server-tokens.bin"),
    keyStore: options.keyStore,
    origin: attempt(() => new URL(options.baseUrl).origin),
  });
  const api = createApi({
    ...options,
    tokens,
    onSignedOut() {
      me = null;
      // What it holds and owes carries no account's name.
      ontime.clear();
      decisionHistory.clear();
      minutesCards.clear();
      options.onSignedOut?.();
    },
  });
  const events = createEvents({ api, clock, log });
  const { applyMinutes, decisionHistory, minutesCards } = createMinutesMapping();
  const bridge = createBridge({
    ...options,
    api,
    getMe,
    setMe,
    outboxFile: file("server-outbox.json"),
    syncFile: file("server-sync.json"),
    applyMinutes,
    serverStt: { ...options.stt, meetings: store },
  });
  const ontime = createOnTime({ api, file: file("server-ontime.json"), clock, log, diag: report });

  const progress = createSpeakersProgress({
    store,
    clock,
    refreshSpeakers: (id) => bridge.refreshSpeakers(store, id),
  });
  const speakers = createSpeakersUpload({
    api,
    store,
    clock,
    isSignedIn: () => me !== null,
    gate: (meeting) => bridge.recordingGate(store, meeting),
    onState: progress.uploaded,
    report,
  });

  return {
    api,
    tokens,
    events,
    bridge,
    ontime,
    speakers,
    decisionHistory,
    minutesCards,
    getMe,
    setMe,
    /** The whole recording of a meeting that just ended is written. */
    recordingReady(id: string): void {
      progress.ready(id);
      void speakers.kick();
    },
    stop(): void {
      speakers.stop();
      progress.stop();
    },
  };
}
