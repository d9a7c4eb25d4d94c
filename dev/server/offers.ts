import packageJson from "../../package.json" with { type: "json" };
import { tidied } from "../language-model/plain-rules.ts";
import type { OnboardingWords, PublicConfig } from "./answers.ts";
import { PIECE_LIMITS } from "./pieces.ts";
import { CHUNK_BYTES } from "./recording.ts";
import { type Call, OpenReply, Refusal, type Routes } from "./route.ts";
import { STEP_WORDS } from "./step-words.ts";

/** What the server offers to everyone. */
export function publicRoutes({ hasSpeech }: { hasSpeech: boolean }): Routes<Call> {
  return {
    "GET /v1/config": (): PublicConfig => ({
      auth: { appleWeb: true, google: true },
      speakers: {
        available: true,
        maxBytes: 500 * 1024 * 1024,
        maxSeconds: 6 * 3600,
        chunkMaxBytes: CHUNK_BYTES,
        formats: ["audio/mp4"],
      },
      reminders: {
        ...{ enabled: true, auto: false, maxPerDay: 5, digest: true, singles: true },
        ...{ quietStart: "22:00", quietEnd: "07:00", workStart: "08:00", workEnd: "16:00" },
        workDays: [0, 1, 2, 3, 4],
      },
      serverTranscription: { available: hasSpeech, autoLanguage: true, ...PIECE_LIMITS },
    }),
    // The version that runs is the newest.
    "GET /download/latest.json": () => ({ schema: 1, version: packageJson.version, platforms: {} }),
  };
}

export const textRoutes: Routes = {
  "GET /v1/onboarding/copy": ({ query, headers }) => {
    const { step = "", platform = "desktop" } = query;
    const lang = query.lang === "ar" ? "ar" : "en";
    const copy = STEP_WORDS[step]?.[lang];
    if (!copy) throw new Refusal(404, "not_found");
    if (headers.accept === "text/event-stream") return wordByWord(copy);
    return { step, lang, platform, source: "model", copy } satisfies OnboardingWords;
  },

  "POST /v1/rewrite": ({ body }) => {
    const given = (body as { text: string }).text;
    const text = tidied(given);
    return text === given ? { ok: true, same: true } : { ok: true, text };
  },

  "POST /v1/diagnostics": ({ body }) => {
    const { events } = body as { events?: unknown[] };
    if (!events?.length) throw new Refusal(400, "bad_request");
    if (events.length > 40) throw new Refusal(413, "too_large");
    return { accepted: events.length };
  },
};

function wordByWord(copy: (typeof STEP_WORDS)[string]["en"]): OpenReply {
  return new OpenReply((response) => {
    response.writeHead(200, { "content-type": "text/event-stream" });
    const send = (event: string, data: unknown) =>
      response.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
    send("thinking", {});
    for (const field of ["question", "helper"] as const)
      for (const text of copy[field].split(/(?<= )/)) send("delta", { field, text });
    send("copy", { source: "model", copy });
    response.end();
  });
}
