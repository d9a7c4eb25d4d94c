import { cutText } from "../../base/cut-text.ts";

/** Windows hands the address to the mail application through a command line that cuts longer ones. */
const MAX_WINDOWS_URL = 1900;

/** `body`: whether the address carries the text too; without it the person pastes it. */
type MailDraft = { url: string; body: boolean };

/**
 * The address that opens a new mail in the person's own mail application. It has no recipient: nothing goes out before the
 * person has chosen one.
 */
export function mailDraft(subject: string, text: string, platform: string = process.platform): MailDraft {
  const line = cutText(subject.replace(/[\r\n]+/g, " ").trim(), 200);
  const url = `mailto:?subject=${encodeURIComponent(line)}`;
  // Half a character can't be encoded: without this the whole draft would fail.
  const body = cutText(text, text.length).replace(/\r\n?/g, "\n").trim();
  const whole = `${url}&body=${encodeURIComponent(body.replaceAll("\n", "\r\n"))}`;
  const fits = platform !== "win32" || whole.length <= MAX_WINDOWS_URL;
  return body && fits ? { url: whole, body: true } : { url, body: false };
}

/** Beside the maker's own addresses, the window may open only these. */
export function isMailDraft(address: unknown): boolean {
  return /^mailto:\?subject=\S*$/.test(String(address));
}
