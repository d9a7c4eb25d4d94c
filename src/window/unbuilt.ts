import type { ActionName } from "../ui/index.ts";
import type { Takes } from "./context.ts";

/** The actions of a screen that this version doesn't have yet: the window is told that they are unknown. */
export const unbuilt = <Name extends ActionName>() => ({}) as Takes<Name>;
