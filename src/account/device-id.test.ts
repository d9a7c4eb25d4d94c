import assert from "node:assert/strict";
import { test } from "node:test";
import { deviceName, macModel, type RunTool, stableDeviceId } from "./device-id.ts";

const HARDWARE = "8F1D9C52-4A5B-5C1E-9B63-0C2D7A1E4F00";
const ioreg = (id: string) => `+-o J314sAP\n  "IOPlatformSerialNumber" = "X"\n  "IOPlatformUUID" = "${id}"\n`;
const registry = (id: string) => `\r\nHKEY_LOCAL_MACHINE\\…\r\n    MachineGuid    REG_SZ    ${id}\r\n\r\n`;
const says =
  (output: string): RunTool =>
  () =>
    output;
const fails: RunTool = () => {
  throw new Error("no such tool");
};

test("the same machine gives the same id, and none of its own", () => {
  const id = stableDeviceId("darwin", says(ioreg(HARDWARE)));
  assert.match(id!, /^[0-9a-f]{8}-[0-9a-f]{4}-5[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  assert.equal(stableDeviceId("darwin", says(ioreg(HARDWARE.toLowerCase()))), id);
  assert.equal(stableDeviceId("win32", says(registry(HARDWARE))), id);
  assert.notEqual(stableDeviceId("darwin", says(ioreg(HARDWARE.replace("8F", "9F")))), id);
  const zeros = HARDWARE.replace(/[^-]/g, "0");
  for (const run of [fails, says("nothing"), says(ioreg(zeros))])
    assert.equal(stableDeviceId("darwin", run), undefined);
});

test("a computer is named by its model at most", () => {
  assert.equal(deviceName("darwin", macModel(says("MacBookPro18,3\n"))), "Kavo on Mac (MacBookPro18,3)");
  assert.equal(deviceName("darwin", macModel(says("Sara's Mac"))), "Kavo on Mac");
  assert.equal(deviceName("darwin", macModel(fails)), "Kavo on Mac");
  assert.equal(deviceName("win32", "Mac15,3"), "Kavo on Windows PC");
});
