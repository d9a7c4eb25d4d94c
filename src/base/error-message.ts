/** The code of a thrown error, such as "ENOENT"; empty where it has none. */
export const errorCodeOf = (error: unknown): string =>
  error instanceof Error && "code" in error ? String(error.code ?? "") : "";

/** What a thrown value says, for a notice or a person's own file. Anything can be thrown. */
export function messageOf(error: unknown, atMost = 300): string {
  const text = error instanceof Error ? error.message : String(error);
  return text.slice(0, atMost);
}

/**
 * What a log line says of a thrown value. The line may leave this computer: of a system's error it has the code and the call,
 * but not the path, which holds a meeting's title; of a text that can't be read as JSON it quotes nothing.
 */
export function faultOf(error: unknown, atMost = 300): string {
  if (error instanceof Error && "syscall" in error)
    return `${errorCodeOf(error) || "failed"} ${error.syscall}`.slice(0, atMost);
  if (error instanceof SyntaxError) return error.message.replace(/".*"/s, '"…"').slice(0, atMost);
  return messageOf(error, atMost);
}

/** Where an error was thrown, without the message that its stack begins with. */
export function placesOf(error: unknown, atMost = 600): string {
  const lines = error instanceof Error ? (error.stack ?? "").split("\n") : [];
  return lines
    .filter((line) => /^\s+at /.test(line))
    .join("\n")
    .slice(0, atMost);
}
