import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../base/is-record.ts";

export const bridgeFile = (home: string): string => join(home, ".openwhispr", "cli-bridge.json");

type BridgeRequest = { method: "GET" | "POST"; path: string; body?: unknown; signal: AbortSignal };

/**
 * Asks OpenWhispr, the owner's dictation application, over its local bridge. It writes down port and token whenever it
 * starts, so they are read for every request; the token is never kept or logged.
 */
export async function askBridge(
  home: string,
  { method, path, body, signal }: BridgeRequest,
): Promise<{ ok: boolean; status: number; text: string }> {
  const file: unknown = JSON.parse(readFileSync(bridgeFile(home), "utf8"));
  const { port, token } = isRecord(file) ? file : {};
  // An error about a malformed header would quote it.
  if (typeof token !== "string" || !/^[\x21-\x7e]+$/.test(token))
    throw new Error("OpenWhispr's bridge file holds no token");
  const answer = await fetch(`http://127.0.0.1:${Number(port)}${path}`, {
    method,
    headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    signal,
  });
  return { ok: answer.ok, status: answer.status, text: await answer.text() };
}
