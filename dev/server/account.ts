import type { MePatch, PublicConfig } from "../../src/client/index.ts";
import type { People } from "./people.ts";
import { PIECE_LIMITS } from "./pieces.ts";
import type { Call, Routes } from "./route.ts";
import type { Sessions } from "./sessions.ts";

export function publicRoutes({ hasSpeech }: { hasSpeech: boolean }): Routes<Call> {
  return {
    "GET /v1/config": (): PublicConfig => ({
      auth: { appleWeb: true, google: true },
      serverTranscription: { available: hasSpeech, autoLanguage: true, ...PIECE_LIMITS },
    }),
  };
}

export function accountRoutes({ sessions, people }: { sessions: Sessions; people: People }): Routes {
  return {
    "POST /v1/auth/logout": ({ session }) => sessions.end((other) => other === session),
    "GET /v1/me": ({ person }) => people.meOf(person),
    "PATCH /v1/me": ({ person, body }) => {
      const { onboarding, ...said } = body as MePatch;
      Object.assign(person.user, said);
      person.user.onboarding = { ...person.user.onboarding, ...onboarding };
      return people.meOf(person);
    },
  };
}
