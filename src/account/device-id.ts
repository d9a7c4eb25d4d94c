import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { attempt } from "../base/attempt.ts";
import type { Platform } from "../platform/index.ts";

/** Runs one of the system's tools and answers what it printed; throws when it fails. */
export type RunTool = (command: string, args: string[]) => string;

const MODEL = /^[A-Za-z]{2,24}\d{1,3},\d{1,3}$/;

/** The same in every build for ever: a guest's free meeting hangs on the id. */
const SALT = "quorvel-vane/unit-keys/v7";

/**
 * What the account's devices call this computer. Never the computer's own name, which usually carries its
 * owner's: a model identifier at most.
 */
export function deviceName(platform: Platform["id"], model = ""): string {
  if (platform === "win32") return "Kavo on Windows PC";
  const known = model.trim();
  return MODEL.test(known) ? `Kavo on Mac (${known})` : "Kavo on Mac";
}

/** The Mac's model identifier, or the empty text. */
export function macModel(run: RunTool = runTool): string {
  const model = attempt(() => run("/usr/sbin/sysctl", ["-n", "hw.model"]))?.trim() ?? "";
  return MODEL.test(model) ? model : "";
}

/**
 * An id that a new installation finds again, made of the machine's own so that nobody can tell that one from it.
 * Undefined where the machine has none.
 */
export function stableDeviceId(platform: Platform["id"], run: RunTool = runTool): string | undefined {
  const hardware = attempt(() => hardwareId(platform, run))?.toLowerCase();
  // Some virtual machines all say zeros.
  if (!hardware || /^[0-]*$/.test(hardware)) return undefined;
  const digits = [...createHash("sha256").update(`${SALT}\0${hardware}`).digest("hex").slice(0, 32)];
  digits[12] = "5"; // a UUID made from a name
  digits[16] = "89ab"[Number.parseInt(digits[16]!, 16) & 3]!; // of the usual variant
  return digits.join("").replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

function hardwareId(platform: Platform["id"], run: RunTool): string | undefined {
  if (platform === "win32") {
    // The 64-bit view: the other one may hold another id.
    const key = ["query", "HKLM\\SOFTWARE\\Microsoft\\Cryptography", "/v", "MachineGuid", "/reg:64"];
    return /MachineGuid\s+REG_SZ\s+([0-9a-f-]{32,40})/i.exec(run("reg", key))?.[1];
  }
  const entry = run("/usr/sbin/ioreg", ["-rd1", "-c", "IOPlatformExpertDevice"]);
  return /"IOPlatformUUID"\s*=\s*"([0-9a-f-]{32,40})"/i.exec(entry)?.[1];
}

const runTool: RunTool = (command, args) =>
  execFileSync(command, args, {
    encoding: "utf8",
    timeout: 3000,
    windowsHide: true,
    stdio: ["ignore", "pipe", "ignore"],
  });
