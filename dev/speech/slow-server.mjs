#!/usr/bin/env node
// A speech server that takes its time, with whisper-server's command line and answers. Its model file says how slow
// it is and what goes wrong, and beside that it notes what it did: a server that died finds there what was before.
import { appendFileSync, existsSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import { parseArgs } from "node:util";
import { register } from "tsx/esm/api";
import { inWhispersWords, questionOf } from "./speech-answer.mjs";

register();
const { numbersHeard, wordsFor } = await import("./numbers.ts");

const { values: options } = parseArgs({
  strict: false,
  options: { model: { type: "string", short: "m" }, port: { type: "string", default: "8080" } },
});
const settings = () => JSON.parse(readFileSync(options.model, "utf8"));
const diary = `${options.model}.log`;
const note = (event) => appendFileSync(diary, `${JSON.stringify({ at: Date.now(), ...event })}\n`);
const seconds = (count) => new Promise((done) => setTimeout(done, 1000 * count));

const server = createServer(async (request, response) => {
  if (request.method === "GET") return response.end("ok");
  const { wav, language } = await questionOf(request);
  if (!wav) return response.writeHead(400).end('{"error":"no \'file\' field in the request"}');
  await (turn = turn.then(() => read(wav.subarray(44), language, response)));
});
/** The piece being read: the next one begins when it is over. */
let turn = Promise.resolve();

async function read(pcm, asked, response) {
  const { perSecond = 0, trouble = [], language = "en" } = settings();
  const length = pcm.length / 32000;
  const heard = numbersHeard(pcm);
  const numbers = heard.map(({ number }) => number);
  const fact = { numbers, seconds: length };

  const due = trouble.find(
    ({ number, does, times = Infinity }) => numbers.includes(number) && before(does, number) < times,
  );
  if (due) note({ did: due.does, ...fact });
  if (due?.does === "die") process.exit(1);
  if (due?.does === "hang") return new Promise(() => {});

  // As the real one: nobody waits any more, so the rest of the work is left.
  const left = new Promise((done) => response.on("close", done));
  if (!response.destroyed) await Promise.race([seconds(perSecond * length), left]);
  if (response.destroyed) return note({ did: "left", ...fact });
  if (due) return response.writeHead(500).end('{"error":"failed to process audio"}');
  note({ did: "heard", ...fact });
  const code = asked === "auto" ? language : asked;
  const sentences = heard.map((number) => ({
    text: wordsFor(number, code),
    start: number.start,
    end: number.end,
  }));
  response.end(JSON.stringify(inWhispersWords(sentences, length, code)));
}

/** How often this went wrong at this number, in earlier runs too. */
function before(does, number) {
  const events = existsSync(diary)
    ? readFileSync(diary, "utf8")
        .trim()
        .split("\n")
        .map((line) => JSON.parse(line))
    : [];
  return events.filter((event) => event.did === does && event.numbers.includes(number)).length;
}

// The real one loads its model before it opens its port.
note({ did: "load" });
await seconds(settings().loadSeconds ?? 0);
server.listen(Number(options.port), "127.0.0.1");
