import type { AccountActions, DeleteAccountView } from "../ui/index.ts";
import type { Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Deletion = {
  actions: Takes<Extract<keyof AccountActions, `account:${string}`>>;
  forget(): void;
  view(): DeleteAccountView | null;
};

export function createDeletion(_context: WindowContext): Deletion {
  return { actions: unbuilt(), forget() {}, view: () => null };
}
