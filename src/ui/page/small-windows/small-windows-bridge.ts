import type { FromPages, PageApi } from "./channels.ts";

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
