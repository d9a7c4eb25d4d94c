import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { ensureOrgVault, obsidianInstalled, obsidianUri } from "./org-vault.ts";

test("an organisation's folder becomes a vault once, with a table of what its minutes say", (t) => {
  const base = tempFolder(t);
  const orgOf = (folder: string) => {
    ensureOrgVault(join(base, folder));
    return /- org == (.+)/.exec(readFileSync(join(base, folder, "Meetings.base"), "utf8"))?.[1];
  };
  const orgs = ["Orrin", "_Unsorted", "Acme (acme)"].map(orgOf);
  assert.deepEqual(orgs, ['"Orrin"', '"Unsorted"', '"Unsorted"']);
  const settings = JSON.parse(readFileSync(join(base, "Orrin/.obsidian/app.json"), "utf8"));
  assert.deepEqual(settings, { userIgnoreFilters: ["By Topic/", "By Project/"] });

  writeFileSync(join(base, "Orrin/Meetings.base"), "mine");
  mkdirSync(join(base, "Personal/.obsidian"), { recursive: true });
  for (const name of ["Orrin", "Personal"]) ensureOrgVault(join(base, name));
  assert.equal(readFileSync(join(base, "Orrin/Meetings.base"), "utf8"), "mine");
  assert.equal(existsSync(join(base, "Personal/.obsidian/app.json")), false);
  assert.ok(existsSync(join(base, "Personal/Meetings.base")));
  // An export goes on where nothing can be written.
  ensureOrgVault(join(base, "Orrin/Meetings.base"));
});

test("Obsidian is found in the owner's own applications, and opens a path of any letters", (t) => {
  const home = tempFolder(t);
  assert.equal(obsidianInstalled(home), false);
  mkdirSync(join(home, "Applications/Obsidian.app"), { recursive: true });
  assert.equal(obsidianInstalled(home), true);
  const path = "/home/50% & #1/محضر (a).md";
  const address = obsidianUri(path);
  assert.match(address, /^obsidian:\/\/open\?path=%2Fhome%2F50%25%20%26%20%231%2F[%\dA-F]+%20\(a\)\.md$/);
  assert.equal(new URL(address).searchParams.get("path"), path);
});
