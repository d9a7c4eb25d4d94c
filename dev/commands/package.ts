// `npm run package`, on macOS or Windows, builds the application and packs it for this system.
import { readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { buildRelease, ownSettings } from "../build/release.ts";
import { canSign, FOREIGN, missingPieces, type System } from "../packaging/missing.ts";
import { pack } from "../packaging/pack.ts";

const root = process.cwd();
const system = ({ darwin: "mac", win32: "win" } as Record<string, System>)[process.platform];
if (!system) {
  console.error("Packages are made on macOS or Windows; `npm run rehearse` tries a release here.");
  process.exit(1);
}
const missing = missingPieces(root, system, process.env);
if (missing.length > 0) console.log(["Missing:", ...missing].join("\n- "));

const folder = resolve("dist/package");
const application = join(folder, "application");
await buildRelease(root, application);
for (const path of FOREIGN[system]) rmSync(join(application, path), { recursive: true, force: true });
const signed = canSign(system, process.env);
const packages = pack({ root, application, folder, target: [`--${system}`], signed });

// Bundled, so that it knows the hosts of this build and not those of the examples.
const latest = join(folder, "latest.mjs");
await build({
  entryPoints: [join(root, "dev/packaging/latest.ts")],
  outfile: latest,
  bundle: true,
  platform: "node",
  format: "esm",
  plugins: [ownSettings(root)],
});
const { writeLatest } = (await import(pathToFileURL(latest).href)) as typeof import("../packaging/latest.ts");
const { version } = JSON.parse(readFileSync("package.json", "utf8"));
const notes = JSON.parse(readFileSync("dev/packaging/release-notes.json", "utf8"));
const without = writeLatest({ folder: packages, version, notes });
console.log(`The packages and latest.json lie in ${packages}.`);
if (without.length > 0)
  console.log(
    `latest.json lacks ${without.join(", ")}: put that package beside it and run this again before you publish it.`,
  );
