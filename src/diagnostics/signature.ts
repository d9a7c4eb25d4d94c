import { appBundleOf } from "../base/app-bundle.ts";

/** How the running application is signed: "pending" until it has been read. */
type SignatureKind =
  "pending" | "n/a" | "unsigned" | "adhoc" | "developer-id" | "store" | "development" | "other" | "unknown";

export type Signature = { kind: SignatureKind; team: string | null };

/** Runs a program to its end, as `execFile` of Node.js does. */
export type ExecFile = (
  file: string,
  args: string[],
  options: { timeout: number },
  done: (error: Error | null, stdout: string, stderr: string) => void,
) => unknown;

const AUTHORITIES: readonly [kind: SignatureKind, pattern: RegExp][] = [
  ["adhoc", /Signature=adhoc/i],
  ["developer-id", /Authority=Developer ID Application/i],
  [
    "store",
    /Authority=(?:Apple Mac OS Application Signing|Apple Distribution|3rd Party Mac Developer Application)/i,
  ],
  ["development", /Authority=Apple Development/i],
];

/** Reads the description that macOS gives of a signed application. */
export function parseCodesign(output: unknown): Signature {
  const text = String(output ?? "");
  if (/code object is not signed at all/i.test(text)) return { kind: "unsigned", team: null };
  const team = /TeamIdentifier=([A-Z0-9]{10})/.exec(text)?.[1] ?? null;
  const known = AUTHORITIES.find(([, pattern]) => pattern.test(text))?.[0];
  return { kind: known ?? (text ? "other" : "unknown"), team };
}

/** Only describes the signature, and only on macOS; never rejects. */
export function readSignature({
  platformId,
  execFile,
  execPath,
  timeoutMs = 4000,
}: {
  platformId: string;
  execFile?: ExecFile | undefined;
  execPath: string;
  timeoutMs?: number;
}): Promise<Signature> {
  const unread = (kind: SignatureKind) => Promise.resolve<Signature>({ kind, team: null });
  if (platformId !== "darwin") return unread("n/a");
  const bundle = appBundleOf(execPath);
  if (!bundle || !execFile) return unread("unknown");
  return new Promise<Signature>((resolve) => {
    execFile(
      "/usr/bin/codesign",
      ["-dv", "--verbose=2", bundle],
      { timeout: timeoutMs },
      (error, stdout, stderr) =>
        resolve(parseCodesign(`${stderr}${stdout}${error && !stderr ? error.message : ""}`)),
    );
  }).catch(() => unread("unknown"));
}
