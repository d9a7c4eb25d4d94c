import { spawnSync } from "node:child_process";
import { mkdirSync, readdirSync, statSync } from "node:fs";
import { join, sep } from "node:path";

/** All that people may find in an installed application; anything else came along by accident. */
const MAY_HOLD = [
  /^(brand|package)\.json$/,
  /^src\/main\.js$/,
  /^src\/(platform\/win32\/)?call-rules\.json$/,
  /^src\/platform\/(assets|win32-hashes)\.json$/,
  /^config\/build-config\.json$/,
  /^(assets|build\/icons)\/tray[^/]*\.png$/,
  /^dist\/pages\/[a-z]+\/[\w-]+\.(html|css|js|woff2)$/,
  /^engine\/[\w.-]+$/,
  /^helper\/(win\/\w+\.ps1|\w+)$/,
];

/** Writes an archive's files into a folder, and answers their paths. */
export function unpack(root: string, archive: string, into: string): string[] {
  const tool = join(root, "dev/packaging/tool/node_modules/@electron/asar/bin/asar.js");
  mkdirSync(into, { recursive: true });
  const { status, stderr } = spawnSync(process.execPath, [tool, "extract", archive, into], {
    encoding: "utf8",
  });
  if (status !== 0) throw new Error(`${archive} can't be unpacked: ${stderr}`);
  return filesIn(into);
}

/** What an archive holds and shouldn't, and what it lacks of the built application. */
export function unexpectedFiles(application: string, packed: string[]): string[] {
  const built = filesIn(application);
  return [
    ...packed
      .filter((file) => !MAY_HOLD.some((rule) => rule.test(file)))
      .map((file) => `${file}: has no business there`),
    ...built.filter((file) => !packed.includes(file)).map((file) => `${file}: is missing`),
  ];
}

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => statSync(join(folder, name)).isFile())
    .map((name) => name.split(sep).join("/"));
