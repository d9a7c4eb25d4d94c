import { attempt } from "./attempt.ts";
import { breathe } from "./breathe.ts";

/** A long list may lie on a slow disk: the application stays awake meanwhile, and an item that fails is passed by. */
export async function inTurn<Item>(items: Iterable<Item>, work: (item: Item) => void): Promise<void> {
  let began = performance.now();
  for (const item of items) {
    attempt(() => work(item));
    if (performance.now() - began < 5) continue;
    await breathe();
    began = performance.now();
  }
}
