import assert from "node:assert/strict";
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { chooseNotesStore } from "./notes-store.ts";

test("the owner's notes are used only on an ordinary run of the owner's own", (t) => {
  const root = tempFolder(t);
  const appFolder = join(root, "home", "repository", "app");
  mkdirSync(join(appFolder, "src"), { recursive: true });
  symlinkSync(join(root, "home"), join(root, "link"));
  const said: string[] = [];
  const choose = (given: Partial<Parameters<typeof chooseNotesStore>[0]> = {}) => {
    said.length = 0;
    const store = chooseNotesStore({
      release: false,
      env: {},
      home: join(root, "link"),
      argv: ["node", "main"],
      ...given,
      appFolder,
      dataDir: () => join(root, "data"),
      complain: (line) => said.push(line),
    });
    return [store.standIn ?? false, store.DIR, said.join("").split(": ")[1] ?? ""];
  };
  const builtIn = join(root, "data", "brain");
  assert.deepEqual(choose(), [true, builtIn, ""]);
  assert.ok(existsSync(builtIn));

  mkdirSync(join(root, "home", "repository", "brain"));
  writeFileSync(
    join(root, "home", "repository", "brain", "lib.js"),
    'module.exports = { DIR: "real", note() {} };',
  );
  const throwaway = "a throwaway settings folder is in use";
  const cases: [Parameters<typeof choose>[0], unknown[]][] = [
    [{}, [false, "real", ""]],
    [{ env: { KELOAPP_BRAIN: "" } }, [false, "real", ""]],
    [{ env: { KELOAPP_BRAIN: join(root, "mine") } }, [true, join(root, "mine"), "KELOAPP_BRAIN is set"]],
    [{ env: { QUORVEL_QA: "1" } }, [true, builtIn, "QUORVEL_QA is set"]],
    [{ env: { QUORVEL_USER_DATA: "/x" } }, [true, builtIn, throwaway]],
    [{ argv: ["--user-data-dir=/x"] }, [true, builtIn, throwaway]],
    [{ home: join(root, "data") }, [true, builtIn, "HOME is not the home this repository sits in"]],
    [{ release: true }, [true, builtIn, ""]],
    [{ home: "" }, [true, builtIn, "HOME is not the home this repository sits in"]],
  ];
  for (const [given, expected] of cases) assert.deepEqual(choose(given), expected, JSON.stringify(given));
});
