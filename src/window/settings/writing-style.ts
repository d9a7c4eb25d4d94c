import { TONE_MAX, type WritingView } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";
import { failureCode, failureText } from "../notices.ts";

type Writing = Pick<WritingView, "loaded" | "tone" | "saving" | "error" | "saved">;

const UNREAD: Writing = { loaded: false, tone: "", saving: false, error: null, saved: false };

/** The settings' field for how the person's texts are rewritten. The server's own instructions never reach the window. */
export function createWritingStyle(context: WindowContext) {
  const { client, keepTone } = context;
  const { api } = client;
  let writing = UNREAD;

  function adopt(tone: unknown, { saved }: { saved: boolean }): void {
    writing = { ...UNREAD, loaded: true, tone: cleanTone(tone), saved };
    keepTone?.(writing.tone);
  }

  return {
    async load(): Promise<void> {
      writing = UNREAD;
      try {
        adopt((await api.getWriting()).tone, { saved: false });
      } catch (error) {
        writing = { ...UNREAD, error: failureText(failureCode(error)) };
      }
    },
    async save(words: unknown): Promise<void> {
      if (!context.me()) return;
      const tone = cleanTone(words);
      writing = { ...writing, saving: true, error: null, saved: false };
      context.push();
      try {
        const answer = await api.putWriting({ tone });
        adopt(answer.tone ?? tone, { saved: true });
      } catch (error) {
        writing = { ...writing, saving: false, error: failureText(failureCode(error)) };
        throw error;
      }
    },
    view: (isAvailable: boolean): WritingView => ({
      available: isAvailable,
      ...(isAvailable ? writing : UNREAD),
      max: TONE_MAX,
    }),
    forget(): void {
      writing = UNREAD;
      keepTone?.("");
    },
  };
}

function cleanTone(value: unknown): string {
  if (typeof value !== "string") return "";
  return value.replace(/\r\n?/g, "\n").trim().slice(0, TONE_MAX);
}
