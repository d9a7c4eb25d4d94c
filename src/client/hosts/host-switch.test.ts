import assert from "node:assert/strict";
import { test } from "node:test";
import type { Fetch } from "../api/exchange.ts";
import { HOST_PAIRS } from "./build-settings.ts";
import { createHostSwitch } from "./host-switch.ts";

const [{ preferred, legacy }] = HOST_PAIRS;
const ME = `https://${preferred}/v1/me`;

const failing = (code: string, message = "") => Object.assign(new Error(message), { code });

/** A network in which each host answers or fails as said; hosts may change during a test. */
function network(hosts: Record<string, Error | number>) {
  const asked: string[] = [];
  const events: unknown[][] = [];
  const hostSwitch = createHostSwitch({
    log: (ev, fields) => events.push([ev, fields]),
    diag: (ev, fields, level) => events.push([ev, fields, level]),
  });
  const send: Fetch = async (address) => {
    const { host } = new URL(address);
    asked.push(host === preferred ? "preferred" : host === legacy ? "legacy" : host);
    const outcome = hosts[host] ?? 200;
    if (typeof outcome === "number") return new Response(null, { status: outcome });
    throw new TypeError("fetch failed", { cause: outcome });
  };
  return { hosts, asked, events, hostSwitch, fetch: hostSwitch.wrap(send) };
}

test("a name that can't be found gives way to the legacy one for the rest of the run", async () => {
  const { fetch, asked, events, hostSwitch } = network({ [preferred]: failing("ENOTFOUND") });
  assert.deepEqual([hostSwitch.target(`https://${legacy}/v1/me`), hostSwitch.usingLegacy()], [ME, false]);
  assert.equal((await fetch(ME, {})).status, 200);
  await fetch(ME, {});
  assert.deepEqual(asked, ["preferred", "legacy", "legacy"]);
  const fields = { reason: "dns", env: "production" };
  assert.deepEqual(events, [
    ["host-fallback", fields],
    ["network.host_fallback", fields, "warn"],
  ]);
  assert.equal(hostSwitch.confirmed(ME), `https://${legacy}/v1/me`);
  assert.equal(hostSwitch.target(ME), `https://${legacy}/v1/me`);
  assert.deepEqual([hostSwitch.usingLegacy(), hostSwitch.reasonOf()], [true, "dns"]);
  assert.deepEqual([hostSwitch.usingLegacy("stage"), hostSwitch.reasonOf("stage")], [false, undefined]);
});

test("offline looks like a failed name on both, and changes nothing", async () => {
  const first = failing("ENOTFOUND", "first");
  const { fetch, hosts, asked, events } = network({ [preferred]: first, [legacy]: failing("ENOTFOUND") });
  await assert.rejects(fetch(ME, {}), { cause: first });
  hosts[preferred] = 200;
  await fetch(ME, {});
  assert.deepEqual(asked, ["preferred", "legacy", "preferred"]);
  assert.deepEqual(events, []);
});

test("only a request that can't have been done goes out twice", async () => {
  const reset = failing("ECONNRESET");
  const early = failing(
    "ECONNRESET",
    "Client network socket disconnected before secure TLS connection was established",
  );
  const severalAddresses = Object.assign(new AggregateError([reset, failing("ECONNREFUSED")]), {
    code: "OTHER",
  });
  const rewrite = `https://${preferred}/v1/rewrite`;
  const cases: [why: Error | number, address: string, init: RequestInit, goesTwice: boolean][] = [
    [reset, ME, {}, true],
    [reset, ME, { method: "POST", body: "{}" }, false],
    [reset, rewrite, { method: "POST", body: "{}" }, true],
    [early, ME, { method: "POST", body: "{}" }, true],
    [severalAddresses, ME, { method: "PUT", body: new Uint8Array(2) }, true],
    [failing("CERT_HAS_EXPIRED"), ME, { method: "DELETE" }, true],
    [failing("EPIPE"), ME, {}, false],
    [failing("ENOTFOUND"), ME, { method: "POST", body: new ReadableStream() }, false],
    [failing("ENOTFOUND"), ME, { signal: AbortSignal.abort() }, false],
    [502, ME, {}, false],
  ];
  for (const [why, address, init, goesTwice] of cases) {
    const { fetch, asked } = network({ [preferred]: why });
    await fetch(address, init).catch(() => undefined);
    assert.deepEqual(asked, goesTwice ? ["preferred", "legacy"] : ["preferred"], String(why));
  }
});

test("other servers are left alone, and the browser gets a name that has answered", async () => {
  const { fetch, asked, hostSwitch } = network({});
  assert.equal(hostSwitch.confirmed(`https://${preferred}`), `https://${legacy}`);
  await fetch("http://127.0.0.1:8080/v1/me", {});
  await fetch(`https://${legacy}/v1/me`, {});
  assert.deepEqual(asked, ["127.0.0.1:8080", "preferred"]);
  assert.equal(hostSwitch.target("http://127.0.0.1:8080/v1/me"), "http://127.0.0.1:8080/v1/me");
  assert.equal(hostSwitch.confirmed(`https://${preferred}`), `https://${preferred}`);
});
