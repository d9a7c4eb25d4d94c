import type { Home } from "../api/home-shapes.ts";
import { commitmentsIn } from "./commitment.ts";
import { atLeast0, type Given, isNumber, records, str, textOrNull } from "./fields.ts";
import { meetingRows } from "./meeting-rows.ts";

/** Home as the server sends it, without what can't be read. */
export function homeIn(given: Given): Home {
  const recent = meetingRows(given.recent);
  return {
    recent,
    total: isNumber(given.total) ? atLeast0(given.total) : recent.length,
    sharedTotal: Math.floor(atLeast0(given.sharedTotal)),
    liveNow: records(given.liveNow)
      .filter(({ meetingId }) => typeof meetingId === "string" && meetingId)
      .map((live) => ({
        meetingId: str(live.meetingId, 64),
        title: str(live.title, 200),
        startedAt: textOrNull(live.startedAt, 40),
        devicePlatform: textOrNull(live.devicePlatform, 20),
        paused: live.paused === true,
        ...(isNumber(live.elapsed) && { elapsed: live.elapsed }),
      })),
    youOwe: records(given.youOwe)
      .filter(({ meetingId }) => typeof meetingId === "string")
      .map((task) => ({
        task: str(task.task, 500),
        owner: textOrNull(task.owner, 80),
        due: textOrNull(task.due, 40),
        done: task.done === true,
        meetingId: str(task.meetingId, 64),
        index: atLeast0(task.index),
        meetingTitle: str(task.meetingTitle, 200),
        orgId: textOrNull(task.orgId, 64),
      })),
    upcoming: commitmentsIn(given.upcoming),
  };
}
