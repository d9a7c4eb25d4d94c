import type { Messages } from "../live-cards/live-prompts.ts";
import type { StepGiven } from "../live-cards/live-step.ts";

/** What the model answers in one pass: opportunities, and for each candidate what a check finds. */
export type Script = {
  detect?: object[] | string | Error;
  verify?: Record<string, object | Error>;
};

const FACTS = {
  same: false,
  said: "",
  rec: "",
  differs: false,
  purpose: false,
  settled: false,
  owner: null,
  conseq: false,
  near: false,
  worth: true,
};

export function scripted({ detect = [], verify = {} }: Script) {
  const asked: string[] = [];
  const requests: Messages[] = [];
  const call: StepGiven["call"] = async (kind, request, options) => {
    requests.push(request);
    asked.push(options ? `${kind} ${options.item}` : kind);
    const answer = kind === "detect" ? detect : verify[options!.item];
    if (answer instanceof Error) throw answer;
    if (typeof answer === "string") return answer;
    return JSON.stringify(kind === "detect" ? { opportunities: answer } : { ...FACTS, ...answer });
  };
  return { call, asked, requests };
}
