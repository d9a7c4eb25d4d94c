import { createHash } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { AssetManifest, ManifestEntry } from "../speech-package.ts";

/** How a host answers one request for a file's bytes. */
export type Behaviour = (bytes: Buffer, request: IncomingMessage, response: ServerResponse) => void;

const rangeOf = (request: IncomingMessage) =>
  Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? "")?.[1] ?? 0);

/** A host as it should be: the whole file, or the rest that was asked for. */
export const honest: Behaviour = (bytes, request, response) => {
  const from = rangeOf(request);
  if (from >= bytes.length) return void response.writeHead(416).end();
  response.writeHead(from > 0 ? 206 : 200, { "content-length": bytes.length - from });
  response.end(bytes.subarray(from));
};

/** Sends a file of the right length that is not the published one. */
export const oneByteWrong: Behaviour = (bytes, request, response) => {
  const wrong = Buffer.from(bytes);
  wrong[bytes.length - 1]! ^= 1;
  honest(wrong, request, response);
};

/** Sends the asked part up to a byte of the file, and then hangs up, says nothing more, or ends as if that were all. */
export const stopsAt =
  (end: number, then: "hangs up" | "stalls" | "ends"): Behaviour =>
  (bytes, request, response) => {
    const from = rangeOf(request);
    const length = then === "ends" ? {} : { "content-length": bytes.length - from };
    response.writeHead(from > 0 ? 206 : 200, length);
    response.write(bytes.subarray(from, end), () => {
      if (then === "hangs up") response.destroy();
      if (then === "ends") response.end();
    });
  };

type Stopping = { after(run: () => void): void };

/**
 * A maker's host and a public hub on the loopback address. `behave` sets how each answers its next requests (the last
 * answer repeats); `asked` lists what was asked of whom, with the range.
 */
export async function downloadHosts(t: Stopping, files: Record<string, Buffer>) {
  const asked: string[] = [];
  const behaviours: Record<string, Behaviour[]> = { maker: [honest], hub: [honest] };
  const server = createServer((request, response) => {
    const [, host, name] = request.url!.split("/") as [string, string, string];
    const { range } = request.headers;
    asked.push(`${host} ${name}${range ? ` ${range}` : ""}`);
    const next = behaviours[host]!;
    (next.length > 1 ? next.shift()! : next[0]!)(files[name]!, request, response);
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  t.after(() => {
    server.close();
    server.closeAllConnections();
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return {
    asked,
    address,
    behave: (host: "maker" | "hub", ...next: Behaviour[]) => {
      behaviours[host] = next;
    },
    /** Only secure addresses are ever asked; here they lead to the loopback. */
    fetch: ((url: string, options: RequestInit) =>
      fetch(url.replace(/^https:\/\//, address), options)) as typeof fetch,
  };
}

/** A manifest entry for these bytes, with both hosts as its sources. */
export function entryFor(file: string, bytes: Buffer): ManifestEntry {
  return {
    file,
    url: `https://maker/${file}`,
    fallbackUrls: [`https://hub/${file}`],
    sha256: createHash("sha256").update(bytes).digest("hex"),
    size: bytes.length,
  };
}

export function manifestOf(entries: AssetManifest["platforms"][string]): AssetManifest {
  return { version: 3, platforms: { "linux-x64": entries } };
}
