import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { createInstaller } from "../install.ts";
import { nodeRunner, type Programs } from "../run-program.ts";

/**
 * The system's tools as small programs. What each says of an application stands in that application's own folder:
 * its "team" and "number", and whether it is "broken", "refused" or "slow", makes the disk "full", or "changes" while
 * it is copied. An image is a folder, and mounting it a copy.
 */
const TOOLS = {
  hdiutil: `
if [ "$1" = attach ]; then
  for file; do mount=$last; last=$file; done
  [ ! -e "$mount/attached" ] || exit 1
  cp -R "$file/." "$mount" && touch "$mount/attached"
else
  rm -rf "$3"/*
fi`,
  codesign: `
for app; do :; done
[ ! -e "$app/slow" ] || exec sleep 60
if [ "$2" = -R ]; then
  case "$3" in *'"'"$(cat "$app/team")"'"') ;; *) exit 3 ;; esac
elif [ "$1" = --verify ]; then
  [ ! -e "$app/broken" ]
else
  echo "Authority=Someone" >&2
  echo "TeamIdentifier=$(cat "$app/team")" >&2
fi`,
  spctl: `[ ! -e "$4/refused" ]`,
  plutil: `cat "\${6%/Contents/*}/number"`,
  ditto: `cp -R "$1" "$2" && [ ! -e "$1/full" ] && if [ -e "$1/changes" ]; then printf ZZ99ZZ99ZZ > "$2/team"; fi`,
  open: `cat "$1/version" >> "$OPENED"`,
  "powershell.exe": `cat "$QUORVEL_UPDATE_FILE"`,
};

const TEAM = "AB12CD34EF";

/** An installed application, the image of a newer one, and the tools that are asked about both. */
export function aMac(t: { after(run: () => void): void }) {
  const home = tempFolder(t);
  const tools = join(home, "tools");
  mkdirSync(tools);
  for (const [name, script] of Object.entries(TOOLS)) {
    writeFileSync(join(tools, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(tools, name), 0o755);
  }
  const installed = join(home, "Applications", "Quorvane.app");
  const image = join(home, "updates", "Quorvel-update-1.dmg");
  const newer = join(image, "Quorvane.app");
  for (const [app, version] of [
    [installed, "old"],
    [newer, "new"],
  ] as const) {
    mkdirSync(app, { recursive: true });
    writeFileSync(join(app, "team"), TEAM);
    writeFileSync(join(app, "version"), version);
    writeFileSync(join(app, "number"), "1.3.0");
  }
  const opened = join(home, "opened");
  const env = { PATH: `${tools}:${process.env.PATH}`, OPENED: opened };
  const ran: string[] = [];
  const started: string[][] = [];
  const programs: Programs = {
    run(program, args, options) {
      ran.push(basename(program));
      const limits = existsSync(join(newer, "slow")) ? { timeout: 300 } : {};
      return nodeRunner.run(join(tools, basename(program)), args, { env, ...options, ...limits });
    },
    spawnDetached(program, args) {
      started.push([program, ...args]);
      nodeRunner.spawnDetached(program, args, { env });
    },
  };
  const dir = join(home, "updates");
  const installer = ({ pid = process.pid, execPath = join(installed, "Contents/MacOS/Kavo") } = {}) =>
    createInstaller({
      ...programs,
      platform: "darwin",
      execPath,
      pid,
      env,
      winPublisher: "",
      currentVersion: "1.2.0",
    });
  return {
    home,
    dir,
    env,
    image,
    newer,
    installed,
    staged: join(home, "Applications", ".Quorvane.update.app"),
    mount: join(dir, "Quorvel-update-mnt"),
    ran,
    started,
    programs,
    opened: () => (existsSync(opened) ? readFileSync(opened, "utf8") : ""),
    version: () => readFileSync(join(installed, "version"), "utf8"),
    install: ({ busy = () => false, ...given }: { pid?: number; execPath?: string; busy?(): boolean } = {}) =>
      installer(given).install({ file: image, dir, busy }),
  };
}
