import { movedClock } from "../../base/testing/moved-clock.ts";
import { createDiag, type DiagOptions } from "../diagnostics.ts";
import { recordedLog } from "./recorded-log.ts";

/** Diagnostics on a computer that has everything, with what they logged. */
export function testDiag(options: Partial<DiagOptions> & { logFile?: string } = {}) {
  const { app, records } = recordedLog(options.logFile);
  const clock = movedClock();
  const diag = createDiag({
    log: app,
    clock,
    version: "0.1.16",
    build: () => "Build 7",
    release: true,
    platformId: "win32",
    arch: "x64",
    osVersion: "10.0.22631",
    perms: () => ({ microphone: "granted", screen: "not-needed" }),
    execPath: "C:\\Program Files\\App\\app.exe",
    ...options,
  });
  return { diag, clock, records };
}
