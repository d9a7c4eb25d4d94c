import assert from "node:assert/strict";
import { fileURLToPath } from "node:url";
import { languageModel } from "../dev/language-model/program.ts";
import { testSpeech } from "../dev/speech/for-tests.ts";
import { sentenceModel } from "../dev/speech/sentence-model.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";
import type { Desktop, DesktopPage } from "../src/desktop/index.ts";
import { pages, testDesktop } from "../src/desktop/testing/test-desktop.ts";
import { createPlatform } from "../src/platform/index.ts";
import { startApplication } from "../src/startup/index.ts";
import type { Language } from "../src/words/language.ts";
import { labels } from "../src/words/tray.ts";

/** Half a minute of people speaking English. */
export const SPEECH = fileURLToPath(new URL("../dev/samples/meeting.wav", import.meta.url));

/**
 * What the speech server hears in every sound: a decision and a task. It ends a line after 60 letters, which is why
 * the first sentence fills one.
 */
export const SAID = {
  en: ["We have decided to launch the new website early in March.", "Sarah will write the report by Friday."],
  ar: ["اتفقنا على خفض مصاريف الشركة بنسبة عشرة بالمئة هذا العام.", "ستكتب سارة التقرير قبل يوم الخميس."],
} as const;

type Given = {
  /** The home folder, so that a second run finds what the first one left. */
  home?: string;
  lang?: Language;
  env?: NodeJS.ProcessEnv;
};

/** Starts the application on this desktop, with a home folder and programs of its own. */
export async function startIn(home: string, desktop: Desktop, { lang = "en", env: more = {} }: Given = {}) {
  const { server, vad } = await testSpeech();
  const env: NodeJS.ProcessEnv = {
    PATH: process.env.PATH,
    HOME: home,
    QUORVEL_WHISPER_SERVER: server,
    QUORVEL_WHISPER_MODEL: await sentenceModel(SAID[lang].join(" "), lang),
    QUORVEL_WHISPER_VAD: vad,
    ...more,
  };
  const platform = createPlatform("linux", { process: Object.create(process, { env: { value: env } }) });
  const ready = new Promise<void>((done) => desktop.app.on("ready", done));
  const application = startApplication({ desktop, pages, platform, languageModel: languageModel(), env });
  if (application) await ready;
  return application;
}

/** The whole application, off screen, and what a person sees and does there. */
export async function openApplication(t: { after(run: () => unknown): void }, given: Given = {}) {
  const { home = tempFolder(t), lang = "en" } = given;
  let quit = () => {};
  t.after(() => quit());
  const desktop = testDesktop(t, { languages: [lang === "ar" ? "ar-EG" : "en-US"] });
  quit = desktop.app.quit;
  const application = await startIn(home, desktop, given);
  assert.ok(application);
  const { store } = application;
  const { hand } = desktop;
  const windows = (page: string) =>
    hand.windows().filter(({ file, visible }) => visible && file.endsWith(`/${page}.html`));

  return {
    ...application,
    home,
    hand,
    words: labels(lang),
    press: hand.pressTray,
    windows,
    /** The page of a window, once it is open. */
    async page(name: string): Promise<DesktopPage> {
      await until(() => windows(name).length > 0, `the ${name} page`);
      return windows(name)[0]!.window.page;
    },
    recorded: (seconds: number) =>
      until(() => (store.cur?.elapsed ?? 0) >= seconds, `${seconds} recorded seconds`),
    told: (title: string) => hand.notifications().filter((notification) => notification.title === title),
  };
}

/** Waits until a page shows this text; answers all that it shows. */
export async function shows(page: DesktopPage, text: string): Promise<string> {
  let seen = "";
  for (const end = Date.now() + 30_000; Date.now() < end; ) {
    seen = String(await page.run("document.body.innerText"));
    if (seen.includes(text)) return seen;
    await new Promise((done) => setTimeout(done, 50));
  }
  assert.fail(`The page never showed "${text}", but:\n${seen}`);
}
