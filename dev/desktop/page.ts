import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { messageOf } from "../../src/base/error-message.ts";
import { createEvents } from "../../src/desktop/events.ts";
import type {
  DesktopPage,
  PageEvents,
  PageOptions,
  PdfOptions,
  ProcessGone,
} from "../../src/desktop/index.ts";
import type { Browser } from "./browser.ts";
import { pack, unpack } from "./packed.ts";
import type { HostSetup } from "./page/host-bridge.ts";
import type { BrowserEvent, ScriptError } from "./protocol.ts";

type PageDeps = {
  id: number;
  options: PageOptions;
  /** The script of the host that every page begins with. */
  hostScript: string;
  languages: string[];
  /** Makes the empty page in a browser, which may still have to start. */
  open(): Promise<{ browser: Browser; target: string }>;
  /** What the page's own host script asks. */
  answer(page: DesktopPage, what: string, args: unknown[]): unknown;
  /** The keyboard came to the page, or left it. */
  focused(has: boolean): void;
  /** An error that the page's scripts did not catch. */
  complain(text: string): void;
};

export type ChromiumPage = ReturnType<typeof createPage>;

const BLANK = "about:blank";
const A4 = { paperWidth: 8.27, paperHeight: 11.69 };

/**
 * One page of the developers' and tests' desktop, driven over the browser's protocol. Whatever is asked before it has
 * loaded waits until it has.
 */
export function createPage(deps: PageDeps) {
  const { options } = deps;
  const receiver = `page${randomBytes(8).toString("hex")}`;
  const hear: ((channel: string, args: unknown[]) => void)[] = [];
  const { on, emit } = createEvents<PageEvents>();
  const rules: ((address: string) => boolean)[] = [];
  let browser: Browser | undefined;
  let session = "";
  let target = "";
  let address = BLANK;
  let loaded = false;
  let destroyed = false;
  /** Why nothing can be asked of the page any more. */
  let gone = "";
  /** What waits for the page to load, in order. */
  let held: (() => void)[] = [];
  let stopListening = () => {};
  /** The address that the application has the page load: no rule refuses it. */
  let goingTo = "";
  /** These two end the loading that is under way. */
  let arrived = () => {};
  let stopLoading = (_why: Error) => {};

  const command = <Method extends string>(method: Method, params: object = {}) =>
    browser!.protocol.send(method, params, session);
  const opened = prepare();
  // Everyone who needs the page awaits this and sees the failure there.
  opened.catch(() => {});

  async function prepare(): Promise<void> {
    ({ browser, target } = await deps.open());
    const { protocol } = browser;
    stopListening = protocol.listen(heard);
    ({ sessionId: session } = await protocol.send("Target.attachToTarget", {
      targetId: target,
      flatten: true,
    }));
    const version = await protocol.send("Browser.getVersion");
    await Promise.all([
      command("Page.enable"),
      command("Runtime.enable"),
      command("Runtime.addBinding", { name: `to${receiver}` }),
      command("Page.addScriptToEvaluateOnNewDocument", { source: firstScript() }),
      command("Emulation.setUserAgentOverride", {
        userAgent: version.userAgent,
        acceptLanguage: deps.languages.join(","),
      }),
      // Off screen the browser draws only the page that it believes to be in use.
      !browser.display || options.throttled === false
        ? command("Emulation.setFocusEmulationEnabled", { enabled: true })
        : undefined,
      options.scripts === false
        ? command("Emulation.setScriptExecutionDisabled", { value: true })
        : undefined,
      rules.length > 0 ? watchNavigation() : undefined,
    ]);
  }

  function firstScript(): string {
    const setup: HostSetup = {
      sender: `to${receiver}`,
      receiver,
      arguments: options.arguments ?? [],
      silentComputer: browser?.microphoneFile !== undefined,
    };
    const bridge = options.bridge ? readFileSync(options.bridge, "utf8") : "";
    return `if (self === top) {
      const hostSetup = ${JSON.stringify(setup)};
      ${deps.hostScript}
      const bridgePort = hostSetup.port;
      ${bridge}
    }`;
  }

  const watchNavigation = () =>
    command("Fetch.enable", { patterns: [{ resourceType: "Document", requestStage: "Request" }] });

  function heard(event: BrowserEvent): void {
    if (event.sessionId === session && session) happened(event);
    else if (event.method === "Target.targetCrashed" && event.params.targetId === target) {
      const { status, errorCode } = event.params;
      lost({ reason: status, exitCode: errorCode });
    }
  }

  function lost(how: ProcessGone): void {
    fail("The page's process is gone.");
    emit("process gone", how);
  }

  /** Fails everything that still awaits an answer of this page. */
  function fail(why: string): void {
    gone = why;
    browser?.protocol.giveUp(session, why);
    runHeld();
    stopLoading(new Error(why));
  }

  function happened({ method, params }: BrowserEvent): void {
    if (method === "Runtime.bindingCalled") heardFromPage(unpack(params.payload));
    else if (method === "Page.frameNavigated") {
      const { frame } = params;
      if (frame.parentId) return;
      address = frame.url;
      loaded = false;
    } else if (method === "Page.loadEventFired") {
      // The empty page that every window begins with.
      if (address === BLANK) return;
      loaded = true;
      emit("loaded");
      runHeld();
      arrived();
    } else if (method === "Fetch.requestPaused") {
      const { requestId, request } = params;
      const allowed = request.url === goingTo || rules.every((rule) => rule(request.url));
      const answer = allowed
        ? command("Fetch.continueRequest", { requestId })
        : command("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      answer.catch(() => {});
    } else if (method === "Runtime.exceptionThrown")
      deps.complain(`${address}: ${textOf(params.exceptionDetails)}`);
  }

  function heardFromPage([kind, ...rest]: unknown[]): void {
    if (kind === "message") {
      const [channel, ...args] = rest;
      for (const run of hear) run(String(channel), args);
    } else if (kind === "ask") {
      const [id, what, ...args] = rest;
      (async () => deps.answer(page, String(what), args))().then(
        (answer) => post("answer", id, answer),
        (error: unknown) => post("refusal", id, messageOf(error)),
      );
    } else deps.focused(kind === "focus");
  }

  /** The page may go while something is on its way to it. */
  function post(...message: unknown[]): void {
    if (gone || !session) return;
    const expression = `globalThis[${JSON.stringify(receiver)}]?.(${JSON.stringify(pack(message))})`;
    command("Runtime.evaluate", { expression }).catch(() => {});
  }

  /** Keeps the order of everything that is asked of the page, also across its loading. */
  function onceLoaded(run: () => void): void {
    if (loaded) run();
    else held.push(run);
  }

  function runHeld(): void {
    const waiting = held;
    held = [];
    for (const run of waiting) run();
  }

  const evaluate = (expression: string) =>
    new Promise<unknown>((resolve, reject) => {
      if (gone) return reject(new Error(gone));
      onceLoaded(() => {
        if (gone) return reject(new Error(gone));
        command("Runtime.evaluate", {
          expression,
          awaitPromise: true,
          userGesture: true,
          returnByValue: true,
        }).then(({ result, exceptionDetails }) => {
          if (exceptionDetails) reject(new Error(textOf(exceptionDetails)));
          else resolve(result.value);
        }, reject);
      });
    });

  async function load(file: string, query: Record<string, string> = {}): Promise<void> {
    await opened;
    const url = pathToFileURL(file);
    for (const [key, value] of Object.entries(query)) url.searchParams.set(key, value);
    goingTo = url.href;
    if (destroyed) throw new Error(gone);
    gone = "";
    const arrival = new Promise<void>((resolve, reject) => {
      arrived = resolve;
      stopLoading = reject;
    });
    // The answer to the command may already say why nothing comes.
    arrival.catch(() => {});
    const { errorText } = await command("Page.navigate", { url: url.href });
    if (errorText) throw new Error(`${file} could not be loaded: ${errorText}`);
    await arrival;
  }

  const page: DesktopPage = {
    id: deps.id,
    send: (channel, ...args) => post("message", channel, ...args),
    onMessage: (run) => void hear.push(run),
    run: evaluate,
    // The page's own content policy has no say in what the application puts into it.
    async insertStyle(css) {
      const key = randomBytes(8).toString("hex");
      await evaluate(`{ const sheet = Object.assign(new CSSStyleSheet(), { key: "${key}" });
        sheet.replaceSync(${JSON.stringify(css)}); document.adoptedStyleSheets.push(sheet); }`);
      return key;
    },
    async removeStyle(key) {
      await evaluate(`document.adoptedStyleSheets =
        document.adoptedStyleSheets.filter((sheet) => sheet.key !== "${key}")`);
    },
    reload() {
      // A page whose process has died gets a new one.
      if (!destroyed) gone = "";
      goingTo = address;
      loaded = false;
      command("Page.reload").catch(() => {});
    },
    async toPicture() {
      await opened;
      // Off screen the browser draws only the page in front.
      if (!browser?.display) await command("Page.bringToFront");
      return decoded(await command("Page.captureScreenshot", { format: "png" }));
    },
    async toPdf(pdf = {}) {
      await opened;
      return decoded(await command("Page.printToPDF", pdfSettings(pdf)));
    },
    isDestroyed: () => destroyed,
    address: () => address,
    guard(rule) {
      rules.push(rule);
      if (session) watchNavigation().catch(() => {});
    },
    on,
  };

  return {
    page,
    load,
    /** Runs a command of the browser about this page, once there is one. */
    async command<Method extends string>(method: Method, params: (targetId: string) => object) {
      await opened;
      return command(method, params(target));
    },
    crash: () => void command("Page.crash").catch(() => {}),
    /** The browser took the page's process along. */
    lost,
    isTarget: (targetId: unknown) => targetId === target,
    destroyed(): void {
      if (destroyed) return;
      destroyed = true;
      stopListening();
      fail("The page is gone.");
      opened
        .catch(() => {})
        .then(() => target && browser?.protocol.send("Target.closeTarget", { targetId: target }))
        .catch(() => {});
    },
  };
}

function textOf({ text, exception }: ScriptError): string {
  return exception?.description ?? text;
}

const decoded = ({ data }: { data: string }) => new Uint8Array(Buffer.from(data, "base64"));

function pdfSettings({ margins, scale, background, header, footer }: PdfOptions): object {
  return {
    ...A4,
    scale,
    printBackground: background,
    displayHeaderFooter: header !== undefined || footer !== undefined,
    headerTemplate: header ?? "<span></span>",
    footerTemplate: footer ?? "<span></span>",
    ...(margins && {
      marginTop: margins.top,
      marginBottom: margins.bottom,
      marginLeft: margins.left,
      marginRight: margins.right,
    }),
  };
}
