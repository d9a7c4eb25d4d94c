import type { Me, SigninReason } from "../client/index.ts";
import type { AccountView, SigninAsk, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type SignIn = {
  actions: Takes<
    "signin" | "signin:cancel" | "signin:dismiss" | "signout" | "signout:cancel" | "signout:end"
  >;
  state(shown: Shown): Pick<UiState, "signin" | "signOutAsk">;
  forget(): void;
  /** Who is here decides what is still asked. */
  settle(me: Me | null): void;
  /** Asks a guest, or nobody, to sign in. */
  askSignin(reason?: SigninAsk, why?: SigninReason): void;
  /** The same without showing it yet. */
  ask(reason: SigninAsk, why?: SigninReason): void;
  isAsked(): boolean;
  loadProviders(): Promise<void>;
  /** Gives up a sign-in that waits in the browser. */
  cancelFlow(): void;
  guestLimited(isLimited: boolean, retryAfterS?: number): void;
  sessionEnded(): void;
  accountView(me: Me | null): AccountView | null;
};

export function createSignIn(_context: WindowContext): SignIn {
  return {
    actions: unbuilt(),
    state: ({ me }) => ({
      signin: {
        pending: null,
        reason: me ? null : "none",
        providers: { apple: true, google: true },
        canSkip: me !== null,
        guestMeetingsLeft: null,
        limitReason: null,
        limitCopy: null,
      },
      signOutAsk: false,
    }),
    forget() {},
    settle() {},
    askSignin() {},
    ask() {},
    isAsked: () => false,
    loadProviders: async () => {},
    cancelFlow() {},
    guestLimited() {},
    sessionEnded() {},
    accountView: () => null,
  };
}
