/**
 * The packaged desktop shell: the name under which it reports its version and build tools install it, and the file
 * name of the archive that it runs a release from. A host for another shell changes them here.
 */
const SHELL = { name: "electron", archive: "app.asar" };

const ARCHIVE_SEGMENT = new RegExp(`(?<=[\\\\/])${SHELL.archive.replace(".", "\\.")}(?=[\\\\/]|$)`);
const DEVELOPMENT_COPY = new RegExp(`[\\\\/]node_modules[\\\\/]${SHELL.name}(?=[\\\\/]|$)`);

/** What a process says of the shell that it runs in; plain Node.js says nothing. */
export type ShellProcess = {
  versions: Record<string, string | undefined>;
  execPath: string;
  /** Set by a shell that was started with a folder to run. */
  defaultApp?: boolean;
};

export function isPackagedShell({ versions, execPath, defaultApp }: ShellProcess): boolean {
  return Boolean(versions[SHELL.name]) && !defaultApp && !DEVELOPMENT_COPY.test(execPath);
}

/**
 * Only a packaged shell that runs from inside its archive: the owner's installed copy runs from a plain folder. A release
 * obeys no developer's switch, and starts none of the owner's own tools.
 */
export function isRelease({ packaged, dir }: { packaged: boolean; dir: string }): boolean {
  return packaged && ARCHIVE_SEGMENT.test(dir);
}

/** Where a child process finds a file of the application: nothing outside the shell can read or run the archive's. */
export function unpackedDir(path: string): string {
  return path.replace(ARCHIVE_SEGMENT, (archive) => `${archive}.unpacked`);
}

/** The switches of developers, none of which a release obeys. */
export const SCRUB = /^(?:QUORVEL|KELOAPP)_/;

/** Removes the switches from an environment and answers their names, never their values. */
export function scrubEnv(env: NodeJS.ProcessEnv, switches = SCRUB): string[] {
  const found = Object.keys(env)
    .filter((name) => switches.test(name))
    .sort();
  for (const name of found) delete env[name];
  return found;
}
