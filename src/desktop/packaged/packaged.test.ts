import assert from "node:assert/strict";
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { type TestContext, test } from "node:test";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import type { DesktopPage, WindowOptions } from "../window.ts";
import { createPackagedDesktop, type Shell } from "./index.ts";

type Capture = (request: object, answer: (streams: unknown) => void) => void;

/** As much of the shell's module as the translations that can go wrong touch; its windows throw once they are gone. */
function standIn(t: TestContext, screens: () => Promise<object[]> = async () => []) {
  const did: string[] = [];
  const made: { options: Record<string, unknown>; window: ShellWindow }[] = [];
  let answerCapture: Capture = () => {};
  let tellExit = (_code: number) => {};
  const exited = new Promise<number>((resolve) => {
    tellExit = resolve;
  });

  class Gone extends EventEmitter {
    gone = false;
    isDestroyed = () => this.gone;
    use(what: string): void {
      if (this.gone) throw new TypeError("Object has been destroyed");
      did.push(what);
    }
  }
  class ShellPage extends Gone {
    id = 7;
    ipc = new EventEmitter();
    setWindowOpenHandler = () => {};
    send = (channel: string) => this.use(`send ${channel}`);
    executeJavaScript = async (script: string) => this.use(script);
  }
  class ShellWindow extends Gone {
    id = 1;
    webContents = new ShellPage();
    constructor(options: Record<string, unknown>) {
      super();
      made.push({ options, window: this });
    }
    getBounds = () => ({ x: 1, y: 2, width: 3, height: 4 });
    hide = () => this.use("hide");
    isVisible = () => {
      this.use("look");
      return true;
    };
    close(): void {
      let kept = false;
      this.emit("close", { preventDefault: () => (kept = true) });
      if (!kept) this.destroy();
    }
    destroy(): void {
      this.gone = this.webContents.gone = true;
      this.emit("closed");
    }
  }
  const app = Object.assign(new EventEmitter(), {
    isPackaged: true,
    whenReady: async () => {},
    getAppPath: () => import.meta.filename ?? "",
    getPath(name: string) {
      if (name === "downloads") throw new Error("Failed to get 'downloads' path");
      return `/${name}`;
    },
    setPath(_name: string, folder: string) {
      if (!existsSync(folder)) throw new Error("ENOENT");
    },
    exit: (code: number) => tellExit(code),
  });
  const shell = {
    app,
    BrowserWindow: ShellWindow,
    desktopCapturer: { getSources: screens },
    powerMonitor: new EventEmitter(),
    session: {
      defaultSession: {
        registerPreloadScript() {},
        setPermissionCheckHandler() {},
        setPermissionRequestHandler() {},
        setDisplayMediaRequestHandler: (handler: Capture) => void (answerCapture = handler),
      },
    },
  };
  const desktop = createPackagedDesktop(shell as unknown as Shell, { pages: tempFolder(t) });
  return {
    desktop,
    app,
    did,
    made,
    exited,
    capture: (answer: Parameters<Capture>[1]) => answerCapture({}, answer),
  };
}

const SMALL: WindowOptions = { width: 340, height: 58, hidden: true, page: { throttled: false } };

test("a window that is gone takes every call in silence, and what is awaited of its page fails", async (t) => {
  const { desktop, did } = standIn(t);
  const window = desktop.windows.create(SMALL);
  window.hide();
  assert.equal(window.isVisible(), true);
  await window.page.run("1");
  window.destroy();
  window.hide();
  window.page.send("view", {});
  assert.deepEqual(
    [window.isVisible(), window.isDestroyed(), window.page.isDestroyed()],
    [false, true, true],
  );
  assert.deepEqual(window.bounds(), { x: 1, y: 2, width: 3, height: 4 });
  await assert.rejects(window.page.run("2"), /gone/);
  await assert.rejects(window.load("page.html"), /gone/);
  assert.deepEqual(did, ["hide", "look", "1"]);
});

test("the shell hears only of what was asked for: a name without a value would be a no", (t) => {
  const { desktop, made } = standIn(t);
  desktop.windows.create(SMALL);
  assert.deepEqual(made[0]?.options, {
    width: 340,
    height: 58,
    show: false,
    frame: true,
    webPreferences: { contextIsolation: true, backgroundThrottling: false, spellcheck: false },
  });
});

test("a window may refuse to close, but not to quit: its last work is awaited, then it goes unasked", async (t) => {
  const { desktop, app, made, exited } = standIn(t);
  const events: string[] = [];
  const window = desktop.windows.create(SMALL);
  window.on("closing", (closing) => {
    events.push("closing");
    closing.keep();
  });
  window.on("closed", () => events.push("closed"));
  made[0]?.window.close();
  assert.equal(window.isDestroyed(), false);

  let finish = () => {};
  desktop.app.on("asked to quit", (waitFor) => waitFor(new Promise<void>((done) => (finish = done))));
  desktop.app.on("about to quit", () => events.push("about to quit"));
  let prevented = 0;
  for (let press = 0; press < 2; press++) app.emit("before-quit", { preventDefault: () => prevented++ });
  assert.equal(prevented, 2, "the shell would end in the middle of the last work");
  finish();
  assert.equal(await exited, 0);
  assert.deepEqual(events, ["closing", "about to quit", "closed"]);
});

test("display capture gets the first screen with the computer's sound, and one answer whatever happens", async (t) => {
  const cases: [name: string, screens: () => Promise<object[]>, answer: unknown][] = [
    ["two screens", async () => [{ id: "1" }, { id: "2" }], { video: { id: "1" }, audio: "loopback" }],
    ["no screen", async () => [], null],
    ["a refusal", () => Promise.reject(new Error("Failed to get sources.")), null],
  ];
  for (const [name, screens, expected] of cases) {
    const { desktop, capture } = standIn(t, screens);
    desktop.media.setPermissionRule((_page: DesktopPage | null) => true);
    const answers: unknown[] = [];
    capture((streams) => {
      answers.push(streams);
      throw new Error("The frame has been destroyed.");
    });
    await new Promise((done) => setTimeout(done, 5));
    assert.deepEqual(answers, [expected], name);
  }
});

test("a folder that the system can't name, or that isn't there yet, keeps nobody from starting", (t) => {
  const { desktop } = standIn(t);
  const { archive, downloads, applicationData } = desktop.app.facts();
  assert.deepEqual([downloads(), applicationData], ["", "/appData"]);
  assert.ok(archive && archive.size > 1000 && archive.changedAtMs > 0, "the archive is read as a file");
  desktop.app.setSettingsFolder(join(tempFolder(t), "new/settings"));
});
