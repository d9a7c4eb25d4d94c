import { isRecord } from "../../base/is-record.ts";
import type { PublicConfig, SpeakersLimits } from "../api/account-shapes.ts";
import { atLeast0, type Given, recordIn } from "./fields.ts";
import { remindersIn } from "./reminders.ts";

/** What whole recordings are sent as. */
export const RECORDING_TYPE = "audio/mp4";

/** What the server offers to everyone. */
export function configIn({ auth, speakers, reminders, serverTranscription }: Given): PublicConfig {
  const { available, autoLanguage, maxBytes, maxSeconds } = recordIn(serverTranscription);
  return {
    ...(isRecord(auth) && { auth: { appleWeb: auth.appleWeb === true, google: auth.google === true } }),
    speakers: speakersIn(recordIn(speakers)),
    reminders: remindersIn(reminders),
    serverTranscription: {
      available: available === true,
      autoLanguage: autoLanguage === true,
      maxBytes: atLeast0(maxBytes),
      maxSeconds: atLeast0(maxSeconds),
    },
  };
}

function speakersIn({ available, formats, ...limits }: Given): SpeakersLimits | null {
  const takesOurs = !Array.isArray(formats) || formats.includes(RECORDING_TYPE);
  if (available !== true || !takesOurs) return null;
  return {
    maxBytes: atLeast0(limits.maxBytes),
    maxSeconds: atLeast0(limits.maxSeconds),
    chunkMaxBytes: atLeast0(limits.chunkMaxBytes),
  };
}
