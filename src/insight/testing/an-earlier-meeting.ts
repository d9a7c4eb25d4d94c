import type { EarlierMeeting } from "../../record/index.ts";

/** An earlier meeting that decided on 40 branches; a test names what else it needs. */
export function anEarlierMeeting(fields: Partial<EarlierMeeting> = {}): EarlierMeeting {
  return {
    ref: "m1",
    id: "rollout",
    title: "Rollout",
    date: "2026-11-02",
    summary: "",
    decisions: ["Open 40 branches in spring"],
    open: [],
    ...fields,
  };
}
