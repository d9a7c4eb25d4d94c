// Runs where nothing but the loopback address can be reached: `run.ts APPLICATION HOME`. Starts the unpacked release,
// records a meeting from its tray, launches it a second time with that meeting's file, and quits.
import assert from "node:assert/strict";
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { labels } from "../../src/words/tray.ts";

const [application = "", home = ""] = process.argv.slice(2);
const words = labels("en");
const LIMIT_MS = 120_000;
const elsewhere = join(home, "elsewhere");
const env = {
  PATH: process.env.PATH,
  HOME: home,
  REHEARSAL_SOUND: fileURLToPath(new URL("../samples/meeting.wav", import.meta.url)),
  // None of these may count.
  QUORVEL_SERVER_URL: "http://127.0.0.1:41041",
  QUORVEL_USER_DATA: elsewhere,
  KELOAPP_NOHELPER: "1",
};

type Told = Record<string, unknown>;

function launch(...args: string[]) {
  const child = spawn(process.execPath, [join(application, "src/main.js"), ...args], {
    env,
    stdio: ["pipe", "pipe", "inherit"],
  });
  const heard: Told[] = [];
  let hear = () => {};
  createInterface({ input: child.stdout }).on("line", (line) => {
    if (!line.startsWith("{")) return console.log(line);
    heard.push(JSON.parse(line) as Told);
    hear();
  });
  const telling = (is: (told: Told) => boolean, what: string) =>
    new Promise<Told>((resolve, reject) => {
      const limit = setTimeout(() => reject(new Error(`Waited for ${what}.`)), LIMIT_MS);
      hear = () => {
        const found = heard.find(is);
        if (!found) return;
        clearTimeout(limit);
        resolve(found);
      };
      hear();
    });
  return { child, heard, telling, say: (line: string) => child.stdin.write(`${line}\n`) };
}

async function endOf(child: ChildProcess): Promise<number | null> {
  const limit = setTimeout(() => child.kill("SIGKILL"), LIMIT_MS);
  if (child.exitCode === null && child.signalCode === null) await once(child, "exit");
  clearTimeout(limit);
  return child.exitCode;
}

const first = launch();
process.on("exit", () => first.child.kill("SIGKILL"));
const { ready, switches, settings, speech } = await first.telling(
  ({ ready }) => ready !== undefined,
  "the start",
);
assert.deepEqual(switches, ["QUORVEL_WHISPER_SERVER", "QUORVEL_WHISPER_MODEL", "QUORVEL_WHISPER_VAD"]);
assert.ok(!String(settings).startsWith(elsewhere) && !existsSync(elsewhere), "the settings' usual folder");
assert.equal(speech, join(`${application}.unpacked`, "engine/whisper-server"));
assert.ok(!(ready as string[]).includes(words.developer), "a release has no menu for developers");
console.log(`The release started; its tray holds: ${(ready as string[]).filter(Boolean).join(" · ")}`);

first.say(words.record);
await first.telling(({ recorded }) => Number(recorded) >= 12, "twelve recorded seconds");
first.say(words.stop);
const { exportDir } = await first.telling(({ done }) => done !== undefined, "the meeting's end");
const folder = String(exportDir);
const transcript = readFileSync(join(folder, "Transcript.md"), "utf8");
assert.match(transcript, new RegExp(process.env.REHEARSAL_SAID!));
console.log(
  "A meeting was recorded, transcribed by the server program beside the archive, and kept without network.",
);

const file = readdirSync(folder).find((name) => name.endsWith(".meeting"));
assert.ok(file, "the meeting's own file");
assert.equal(await endOf(launch(join(folder, file)).child), 0);
const asking = setInterval(() => first.say("windows"), 200);
await first.telling(({ windows }) => String(windows).includes("meeting.html"), "the meeting's page");
clearInterval(asking);
console.log("A second launch handed its file over.");

first.say(words.quit("Kavo"));
assert.equal(await endOf(first.child), 0);
assert.deepEqual(
  first.heard.filter(({ heeded }) => heeded),
  [],
  "a switch named a server, and it was asked",
);
console.log("It quit, and heeded none of the switches that were set.");
