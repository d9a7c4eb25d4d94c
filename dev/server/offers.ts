import packageJson from "../../package.json" with { type: "json" };
import { COPY_STEP } from "../../src/ui/views/onboarding-words.ts";
import { OB_WORDS, type StepWords } from "../../src/words/onboarding.ts";
import { tidied } from "../language-model/plain-rules.ts";
import { PIECE_LIMITS } from "./pieces.ts";
import { CHUNK_BYTES } from "./recording.ts";
import { type Call, OpenReply, Refusal, type Routes } from "./route.ts";

/** What the server offers to everyone. */
export function publicRoutes({ hasSpeech }: { hasSpeech: boolean }): Routes<Call> {
  return {
    "GET /v1/config": () => ({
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

const STEPS = Object.keys(COPY_STEP) as (keyof typeof COPY_STEP)[];

export const textRoutes: Routes = {
  /** The window's own words of the onboarding. The question after a silence has none here. */
  "GET /v1/onboarding/copy": ({ query }) => {
    const step = STEPS.find((one) => COPY_STEP[one] === query.step);
    if (!step) throw new Refusal(404, "not_found");
    return wordByWord(OB_WORDS[step][query.lang === "ar" ? "ar" : "en"]);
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

function wordByWord(copy: StepWords): OpenReply {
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
