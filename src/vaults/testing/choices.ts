/** Always the same choices for the same number. */
export function choices(seed: number) {
  let state = seed;
  const below = (most: number) => {
    state = (state * 48_271 + 11) % 2_147_483_647;
    return state % most;
  };
  return { below, one: <Item>(items: readonly Item[]): Item | undefined => items[below(items.length || 1)] };
}
