import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../src/base/testing/temp-folder.ts";

const MODULE = JSON.stringify(new URL("system-tools.mjs", import.meta.url).href);

/** Asks for ffmpeg and a compiler on a machine that has only the programs of this folder. */
function prepare(programs: string) {
  const script = `import { ensureSystemTools } from ${MODULE}; ensureSystemTools(["ffmpeg", "speech"]);`;
  return spawnSync(process.execPath, ["--input-type=module", "-e", script], {
    env: { PATH: programs },
    encoding: "utf8",
  });
}

test("root on Debian gets the missing tools, once", {
  skip: !(process.getuid?.() === 0 && existsSync("/etc/debian_version")) && "needs root on Debian",
}, (t) => {
  const programs = tempFolder(t);
  const asked = join(programs, "asked");
  const program = (name: string, text: string) =>
    writeFileSync(join(programs, name), `#!/bin/sh\n${text}\n`, { mode: 0o755 });
  program("apt-get", `echo "$@" >> "${asked}"`);
  assert.equal(prepare(programs).status, 0);
  const install = "install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=120 ffmpeg cmake g++ make";
  assert.deepEqual(readFileSync(asked, "utf8").trim().split("\n"), ["update -qq", install]);

  program("apt-get", "exit 100");
  const { status, stderr } = prepare(programs);
  assert.deepEqual(
    [status, stderr.trim()],
    [0, "apt-get could not install ffmpeg cmake g++ make."],
    "offline",
  );

  program("apt-get", `echo "$@" >> "${asked}"`);
  for (const name of ["ffmpeg", "cmake", "g++"]) program(name, "");
  assert.equal(prepare(programs).status, 0);
  assert.equal(readFileSync(asked, "utf8").trim().split("\n").length, 2);
});
