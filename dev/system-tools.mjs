// Programs that no package brings: found on the PATH, installed on Debian as root, asked for elsewhere.
import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** For each need: how to see that it is there, and the Debian packages that bring it. */
const TOOLS = {
  chromium: {
    there: () =>
      Boolean(process.env.QUORVEL_CHROMIUM) ||
      onPath("chromium", "chromium-browser", "google-chrome", "chrome") ||
      macApp(),
    debian: ["chromium"],
    elsewhere: "Install Chromium or Google Chrome (macOS: brew install --cask chromium).",
  },
  ffmpeg: {
    there: () => onPath("ffmpeg"),
    debian: ["ffmpeg"],
    elsewhere: "Install ffmpeg (macOS: brew install ffmpeg; Windows: winget install ffmpeg).",
  },
  speech: {
    there: () => onPath("cmake") && onPath("c++", "g++", "clang++"),
    debian: ["cmake", "g++", "make"],
    elsewhere: "Install cmake and a C++ compiler (macOS: xcode-select --install and brew install cmake).",
  },
  // Hears English where no real speech model is at hand; only Debian and its kin package it in this form.
  listening: {
    there: () => process.platform !== "linux" || onPath("pocketsphinx_continuous"),
    debian: ["pocketsphinx", "pocketsphinx-en-us"],
    elsewhere: "Install pocketsphinx with its US English model.",
  },
};

export function ensureSystemTools(needs) {
  const missing = needs.filter((need) => !TOOLS[need].there());
  if (missing.length === 0) return;
  const packages = missing.flatMap((need) => TOOLS[need].debian);
  const debianRoot = process.getuid?.() === 0 && existsSync("/etc/debian_version") && onPath("apt-get");
  if (!debianRoot) {
    console.error(`Missing on this machine: ${missing.join(", ")}.`);
    for (const need of missing) console.error(`  ${TOOLS[need].elsewhere}`);
    if (existsSync("/etc/debian_version"))
      console.error(`  On Debian: sudo apt-get install ${packages.join(" ")}`);
    process.exit(1);
  }
  console.log(`Installing ${packages.join(", ")} with apt-get …`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const run = (args) =>
    spawnSync("apt-get", args, { stdio: ["ignore", "ignore", "inherit"], env }).status === 0;
  run(["update", "-qq"]);
  if (!run(["install", "-y", "-qq", "--no-install-recommends", ...packages])) {
    console.error(`apt-get could not install ${packages.join(" ")}.`);
    process.exit(1);
  }
}

function onPath(...names) {
  return (process.env.PATH ?? "")
    .split(delimiter)
    .some((folder) =>
      names.some(
        (name) =>
          isProgram(join(folder, name)) ||
          (process.platform === "win32" && isProgram(join(folder, `${name}.exe`))),
      ),
    );
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function macApp() {
  return existsSync("/Applications/Chromium.app") || existsSync("/Applications/Google Chrome.app");
}
