export type SttFacts = {
  env: Record<string, string | undefined>;
  /** As Node.js names it. */
  platformId: string;
  /** The packaged application, which no variable can switch. */
  release: boolean;
};

/**
 * - off: the computer reads every piece
 * - fallback: the server reads what the computer can't, or not in time
 * - primary: the server reads, and the computer what the server can't
 */
type SttMode = "off" | "fallback" | "primary";
export type SttSwitch = ReturnType<typeof switchOf>;

/** Which side transcribes, this computer or the server. `available` is the server's word; undefined until it has spoken. */
export function switchOf({ env, platformId, release }: SttFacts) {
  const word = release ? undefined : env.QUORVEL_SERVER_STT?.trim();
  const [isOff, isForced] = [word === "0", word === "1"];
  const isWindows = platformId === "win32";
  return {
    isOff,
    mode(available: boolean | undefined): SttMode {
      if (isForced) return "primary";
      if (isOff || !available) return "off";
      return isWindows ? "primary" : "fallback";
    },
    /** Whether the server's text is to replace the computer's later, where the server could not read at once. */
    mayUpgrade: (available: boolean | undefined): boolean =>
      !isOff && (isForced || isWindows) && available !== false,
  };
}
