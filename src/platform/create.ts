import { linuxPlatform } from "./linux.ts";
import { macPlatform } from "./mac.ts";
import type { Platform, PlatformId } from "./platform.ts";
import { type PlatformSeams, systemFacts } from "./system-facts.ts";
import { windowsPlatform } from "./windows.ts";

/** A platform of its own, for this computer or, with the facts given, for another one. */
export function create(id: PlatformId = runningSystem(), seams: PlatformSeams = {}): Platform {
  const facts = systemFacts(id, seams);
  if (id === "win32") return windowsPlatform(facts);
  return id === "linux" ? linuxPlatform(facts) : macPlatform(facts);
}

/** The run's one platform: made when it is first asked anything, since loading a module must touch nothing. */
export const platform = lazily(() => create());

function lazily(make: () => Platform): Platform & { create: typeof create } {
  let made: Platform | undefined;
  const real = () => {
    made ??= make();
    return made;
  };
  return new Proxy({} as Platform & { create: typeof create }, {
    get: (_, name) => (name === "create" ? create : Reflect.get(real(), name)),
    has: (_, name) => Reflect.has(real(), name),
    ownKeys: () => Reflect.ownKeys(real()),
    getOwnPropertyDescriptor: (_, name) => Reflect.getOwnPropertyDescriptor(real(), name),
  });
}

function runningSystem(): PlatformId {
  return process.platform === "win32" || process.platform === "linux" ? process.platform : "darwin";
}
