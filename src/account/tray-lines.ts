import type { MenuItem } from "../desktop/index.ts";
import type { TrayWords } from "../words/tray.ts";
import type { View } from "./app-window.ts";

export type TrayLines = {
  /** Null before there is anything to show. */
  hasWindow: boolean;
  /** The account's name; undefined for a guest and for nobody. */
  account: string | undefined;
  open(view?: View): unknown;
  signIn(): void;
  signOut(): void;
  isBusy(): boolean;
  /** Where no companion hears the keyboard: rewrites the text that was copied. */
  rewriteClipboard?: (() => unknown) | undefined;
};

/** Who is signed in, and the ways to the window, at the top of the menu. */
export function topLines(T: TrayWords, lines: TrayLines): MenuItem[] {
  const { hasWindow, account, open, signIn, rewriteClipboard } = lines;
  return [
    ...(hasWindow ? [{ label: T.open, click: () => open() }] : []),
    account === undefined
      ? { label: T.signIn, click: signIn }
      : { label: T.signedInAs(account.slice(0, 60)), enabled: false },
    ...(rewriteClipboard ? [{ label: T.rewriteClipboard, click: () => void rewriteClipboard() }] : []),
  ];
}

export function accountLines(
  T: TrayWords,
  { hasWindow, account, open, signOut, isBusy }: TrayLines,
): MenuItem[] {
  return [
    ...(hasWindow ? [{ label: T.settings, click: () => open("settings") }] : []),
    // Without its account the running meeting would get no minutes; only the window can ask what becomes of it.
    ...(account === undefined ? [] : [{ label: T.signOut, enabled: hasWindow || !isBusy(), click: signOut }]),
  ];
}
