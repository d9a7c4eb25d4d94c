import { type ChildProcess, type StdioOptions, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { win32 } from "node:path";
import { isRecord } from "../base/is-record.ts";

/** A Windows command line holds 32767 characters; a script that doesn't fit is refused, never cut. */
export const MAX_CMD = 30000;

/**
 * Starts the PowerShell companions. Any process of the person can write into the folder that they are installed to. So a
 * script runs only when its bytes have the digest recorded at build time, which lies in the application's archive, and the
 * shell checks that. The bytes that were checked are the bytes that run: PowerShell gets them on its command line and never
 * opens the file.
 */
export function createVerifiedScripts({ digestsFile, env }: { digestsFile: string; env: NodeJS.ProcessEnv }) {
  function readVerified(file: string): string | null {
    try {
      const digests: unknown = JSON.parse(readFileSync(digestsFile, "utf8"));
      // Windows takes both separators.
      const recorded = isRecord(digests) ? digests[win32.basename(file)] : undefined;
      if (typeof recorded !== "string" || !/^[0-9a-f]{64}$/i.test(recorded)) return null;
      const bytes = readFileSync(file);
      const digest = createHash("sha256").update(bytes).digest("hex");
      return digest === recorded.toLowerCase() ? bytes.toString("utf8") : null;
    } catch {
      return null;
    }
  }

  /** Null: not verified, or too long; nothing was started. */
  function startScript(file: string, extra: string[], stdio: StdioOptions): ChildProcess | null {
    const text = readVerified(file);
    if (text === null) return null;
    const command = encodedCommand(text, extra);
    if (command.length > MAX_CMD) return null;
    const args = ["-NoProfile", "-ExecutionPolicy", "Bypass", "-EncodedCommand", command];
    return spawn("powershell.exe", args, { stdio, env, windowsHide: true });
  }

  return { readVerified, startScript };
}

/** A script with its arguments, in the form that PowerShell takes on its command line. */
export function encodedCommand(text: string, extra: string[]): string {
  const script = text.replace(/^\uFEFF/, "");
  return Buffer.from(`& {\n${script}\n} ${extra.map(psLiteral).join(" ")}`, "utf16le").toString("base64");
}

/** PowerShell ends a literal at a typographic quote too, so a path with ’ could otherwise go on as a command. */
export function psLiteral(text: string): string {
  return `'${text.replace(/['\u2018\u2019\u201A\u201B]/g, "$&$&")}'`;
}
