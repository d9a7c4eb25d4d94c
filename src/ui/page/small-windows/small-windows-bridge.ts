import type { FromPages, PageApi } from "./channels.ts";

/* Runs before the scripts of the recorder, notice, countdown and meeting pages: `api` is all that they reach. */

const to =
  <Channel extends keyof FromPages>(channel: Channel) =>
  (...message: FromPages[Channel]) =>
    bridgePort.send(channel, ...message);

const api: PageApi = {
  on: (channel, run) => bridgePort.on(channel, run as (...message: unknown[]) => void),
  meetingSegment: to("m:segment"),
  meetingCapture: to("m:capture"),
  meetingTick: to("m:tick"),
  meetingFailed: to("m:failed"),
  meetingStopClick: to("m:stopclick"),
  action: to("m:action"),
  cdAction: to("cd:action"),
};

bridgePort.expose("api", api);
