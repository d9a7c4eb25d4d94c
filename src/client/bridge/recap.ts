import type { MeetingRecord } from "../../record/index.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import type { RecapResponse } from "../api/meeting-shapes.ts";

export type RecapOptions = { audience?: string; lang?: "ar" | "en"; regenerate?: boolean };
export type Recap = ({ ok: true } & RecapResponse) | { ok: false; error: string };

/** Has the server draft the mail about a meeting that the recap sheet shows. */
export function createRecap({ api }: { api: Pick<Api, "draftRecap"> }) {
  return async (record: MeetingRecord, { audience, lang, regenerate }: RecapOptions): Promise<Recap> => {
    const body = {
      ...(audience && { audience }),
      ...(lang && { lang }),
      ...(regenerate === true && { regenerate: true as const }),
    };
    try {
      return { ok: true, ...(await api.draftRecap(record.server!.id!, body)) };
    } catch (error) {
      return { ok: false, error: codeOf(error) };
    }
  };
}
