import assert from "node:assert/strict";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { setTimeout as forMs } from "node:timers/promises";
import { startServer } from "../dev/server/start-server.ts";
import { numbersIn, soundOfNumbers } from "../dev/speech/numbers.ts";
import { slowSpeech } from "../dev/speech/slow-speech.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { wavOf } from "../src/base/wav.ts";
import { MINUTES } from "../src/words/minutes.ts";
import { holds, openApplication, shows } from "./application.ts";

const EVERY_S = 1.5;

for (const lang of ["en", "ar"] as const)
  test(`by the window's own buttons, and with End taken back, no second goes missing: ${lang}`, async (t) => {
    const server = await startServer({ folder: tempFolder(t) });
    t.after(server.stop);
    const folder = tempFolder(t);
    const sound = join(folder, "numbers.wav");
    writeFileSync(sound, wavOf(soundOfNumbers({ from: 1, to: 100, everySeconds: EVERY_S })));
    const { bin, model, vad } = slowSpeech(folder, { perSecond: 0.05, language: lang }).paths;
    const env = { QUORVEL_WHISPER_SERVER: bin, QUORVEL_WHISPER_MODEL: model, QUORVEL_WHISPER_VAD: vad };
    const { hand, page, recorded, finished, store } = await openApplication(t, { server, lang, env });
    const window = await page("window");
    async function press(action: string): Promise<void> {
      const button = `document.querySelector('[data-a="${action}"]:not([disabled])')`;
      await holds(window, `${button} !== null`);
      await window.run(`${button}.click()`);
    }
    const goOn = (seconds: number) => recorded(store.cur!.elapsed + seconds);

    await press("ob:skip");
    await window.run(`ui.send("onboarding:finish", {})`);
    await hand.hear(sound);
    for (const action of ["record:start", "notice:toggle", "notice:confirm"]) await press(action);
    await recorded(5);
    const pausedAt = Date.now();
    await press("record:pause");
    await forMs(3000);
    await press("record:resume");
    const pausedSeconds = (Date.now() - pausedAt) / 1000;
    await goOn(3);
    await press("record:stop");
    await forMs(2500);
    await press("record:undoEnd");
    await goOn(3);
    const { id, elapsed } = store.cur!;
    await press("record:stop");
    const meeting = await finished(id);
    // The minutes open by themselves.
    await shows(window, MINUTES.copyMinutes[lang]);

    const transcript = readFileSync(join(meeting.exportDir!, "Transcript.md"), "utf8");
    const heard = numbersIn(transcript);
    const all = Array.from({ length: heard.at(-1)! }, (_, i) => i + 1);
    const missing = all.filter((number) => !heard.includes(number));
    const told = `heard ${heard} in ${elapsed} s, with a pause of ${pausedSeconds} s: ${transcript}`;
    assert.deepEqual(
      heard,
      all.filter((number) => !missing.includes(number)),
      told,
    );
    const silent = missing.length === 0 ? 0 : missing.at(-1)! - missing[0]! + 1;
    assert.ok(silent >= 1 && silent <= pausedSeconds / EVERY_S + 1, `only the pause is missing: ${told}`);
    assert.ok(heard.length >= Math.floor(elapsed / EVERY_S) - 1, `up to the last End: ${told}`);
  });
