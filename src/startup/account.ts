import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/** The maker's server joins in, where the application runs with an account. */
export function addAccount(
  { account, words, say }: Run,
  { store, recovery, recording, speech, pill }: Parts,
) {
  const needs = {
    store,
    recovery,
    finishInterrupted: () => recording.finishInterrupted(recovery),
    setServerHook: speech.hooks.setServerHook,
    say: (text: string) => pill.flash(say(text), 6000),
  };
  return {
    start: () => (account.isOn() ? account.start(needs) : undefined),
    stop: account.stop,
    tray: {
      top: account.trayTop,
      account: account.trayAccount,
      dev: () => [account.devSwitch(needs, () => pill.flash(words().restartServerOff, 5000))],
    },
  };
}
