import type {
  AppConfig,
  Brand,
  createCompanionGuard,
  createRunState,
  PackageMetadata,
} from "../app/index.ts";
import type { Clock } from "../base/clock.ts";
import type { AppLog } from "../base/log.ts";
import type { Desktop } from "../desktop/index.ts";
import type { Diag } from "../diagnostics/index.ts";
import type { Platform } from "../platform/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";

/** What every part of the composition may ask for: the computer, the settings and the language of this run. */
export type Run = {
  desktop: Desktop;
  platform: Platform;
  env: NodeJS.ProcessEnv;
  clock: Clock;
  brand: Brand;
  metadata: PackageMetadata;
  cfg: AppConfig;
  saveCfg(): void;
  log: AppLog;
  diag: Diag;
  /** Decided anew each time a word is about to be shown. */
  lang(): Language;
  words(): DesktopWords;
  /** An English sentence of another capability in that language. */
  say(sentence: string): string;
  guard: ReturnType<typeof createCompanionGuard>;
  marker: ReturnType<typeof createRunState>;
};
