import type { Clock } from "../base/clock.ts";
import type { AppLog } from "../base/log.ts";
import {
  createFinalPass,
  createOwnerNotes,
  createOwnerTranscribe,
  type LivePipeline,
  type OwnerSpeech,
} from "../meetings/index.ts";
import type { Platform } from "../platform/index.ts";
import {
  bridgeCohere,
  createLanguageRules,
  createOwnerTools,
  createSpeechHooks,
  createSpeechLog,
  LiveStt,
  sampleClip,
  whisperEngine,
} from "../speech/index.ts";

type SpeechNeeds = { platform: Platform; env: NodeJS.ProcessEnv; clock: Clock; log: AppLog };

export type Speech = ReturnType<typeof makeSpeech>;

/**
 * The road from a piece of sound to its text: the speech server that runs on this computer and, outside a release, the
 * owner's own tools behind it. With an account the maker's server joins in, by way of `hooks`.
 */
export function makeSpeech({ platform, env, clock, log }: SpeechNeeds) {
  const speechLog = createSpeechLog(log);
  const home = platform.home();
  const rules = createLanguageRules({ env, home });
  const hooks = createSpeechHooks();
  const tools = createOwnerTools({ rules, env, home, log: speechLog });
  const owner = createOwnerTranscribe({
    env,
    home,
    release: platform.release,
    ffmpeg: platform.ffmpeg,
    rules,
    tools,
    clock,
    log: speechLog,
  });
  // The platform has put the paths of this run into the environment.
  const paths = {
    bin: env.QUORVEL_WHISPER_SERVER ?? "",
    model: env.QUORVEL_WHISPER_MODEL ?? "",
    vad: env.QUORVEL_WHISPER_VAD ?? "",
  };
  const hasResident = env.QUORVEL_LIVE_STT !== "0" && !env.KELOAPP_NOHELPER;

  const isCohereOn = () => env.QUORVEL_LIVE_COHERE === "1";
  const cohere = bridgeCohere({
    transcribe: owner.viaBridge,
    isUp: owner.bridgeOn,
    langs: rules.liveLangs(),
    clock,
    log: speechLog,
  });

  const createLive = (): LivePipeline => {
    const clip = platform.release() ? undefined : sampleClip(home);
    return new LiveStt({
      clock,
      log: speechLog,
      languages: rules,
      hooks,
      whisper: hasResident
        ? whisperEngine({ paths, guardedSpawn: platform.guardedSpawn, clock, log: speechLog })
        : undefined,
      legacy: owner.legacySeg,
      ...(hasResident ? { cohere: cohere.engines, cohereOn: isCohereOn } : {}),
      ...(clip ? { clip } : {}),
    });
  };
  const ownerSpeech: OwnerSpeech = {
    bridgeOn: owner.bridgeOn,
    notes: createOwnerNotes({ home, env }),
    finalPass: createFinalPass({
      budgetMs: Number(env.QUORVEL_FINAL_PASS_MS) || 0,
      isOn: () => isCohereOn() && owner.bridgeOn(),
      rules,
      loadedLang: cohere.loadedLang,
      read: async ({ file }, lang) => (await tools.cohereLang(file ?? "", lang)).text,
      clock,
      log: speechLog,
    }),
  };
  return { speechLog, rules, hooks, createLive, ownerSpeech };
}
