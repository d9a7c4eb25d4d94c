// The keyboard companion of a test, as a program of its own. It holds one field, and hears from the test what a person
// does there and what goes wrong.
import { createInterface } from "node:readline";
import type { Field } from "./fields.ts";
import { createScripted, type Troubles } from "./scripted.ts";

export type Order = { field?: Partial<Field>; troubles?: Troubles; tap?: true };

const field: Field = { value: "", selectionStart: 0, selectionEnd: 0 };
const companion = createScripted({
  focused: () => field,
  say: (line) => process.stdout.write(`${JSON.stringify(line)}\n`),
  die: () => process.exit(1),
  later: setTimeout,
  seconds: () => performance.now() / 1000,
});
createInterface(process.stdin).on("line", companion.command);
process.stdin.on("end", () => process.exit());
process.on("message", ({ field: change, troubles, tap }: Order) => {
  Object.assign(field, change);
  if (troubles) companion.misbehave(troubles);
  if (tap) companion.doubleTap();
  process.send!(field);
});
