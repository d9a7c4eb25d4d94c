/*
 * Builds the application's tray, notification, dialog, media and similar services on top of the
 * shell's modules. Each service turns the application's options into the shell's, calls it, and
 * hands back plain values or small objects in place of the shell's own. The two lookups passed in
 * connect pages and windows with the shell's objects, for permission rules and for the parents of
 * dialogs. Little is kept between calls: a tray remembers its menu, and the session holds the
 * permission handlers.
 */
import type { BaseWindow, Display, WebContents } from "electron";
import type {
  Desktop,
  Icon,
  MenuItem,
  MessageOptions,
  Notification,
  NotificationEvents,
  NotificationOptions,
  Tray,
} from "../desktop.ts";
import { createEvents } from "../events.ts";
import type { DesktopPage, DesktopWindow } from "../window.ts";
import type { Shell } from "./create.ts";
import { templateOf } from "./menu.ts";

/**
 * Both lookups may find nothing, and the callers below pass that on: a permission rule can be
 * asked about no page, and a dialog can open without a parent.
 */
type Known = {
  pageOf(contents: WebContents | null): DesktopPage | null;
  parentOf(window: DesktopWindow | undefined): BaseWindow | undefined;
};

/** What surrounds the windows of the installed application: tray, screens, devices, notifications, dialogs, files. */
export function createServices(
  shell: Shell,
  { pageOf, parentOf }: Known,
): Omit<Desktop, "app" | "windows" | "fetch"> {
  const { clipboard, desktopCapturer, dialog, globalShortcut, Menu, safeStorage, screen } = shell;
  // A thumbnail size of zero spares the shell from drawing a picture of every screen, as only ids
  // and names are wanted.
  const listScreens = () =>
    desktopCapturer.getSources({ types: ["screen"], thumbnailSize: { width: 0, height: 0 } });

  const menuOf = (items: MenuItem[]) => Menu.buildFromTemplate(templateOf(items));

  function createTray({ file }: Icon): Tray {
    const tray = new shell.Tray(file ?? shell.nativeImage.createEmpty());
    let menu = menuOf([]);
    return {
      setTitle: (title) => tray.setTitle(title),
      setTooltip: (text) => tray.setToolTip(text),
      // The menu is only kept here and not given to the tray, so it appears when `popUpMenu` is
      // called and not by itself on a click. A menu passed to `popUpMenu` is shown that once and
      // doesn't replace the kept one.
      setMenu: (items) => void (menu = menuOf(items)),
      popUpMenu: (items?: MenuItem[]) => tray.popUpContextMenu(items ? menuOf(items) : menu),
      on: (event, run) => void (event === "click" ? tray.on("click", run) : tray.on("right-click", run)),
      destroy: () => tray.destroy(),
    };
  }

  function createNotification({ stays, buttons = [], ...same }: NotificationOptions): Notification {
    const notification = new shell.Notification({
      ...same,
      timeoutType: stays ? "never" : "default",
      actions: buttons.map((text) => ({ type: "button", text })),
    });
    const { on, emit } = createEvents<NotificationEvents>();
    notification.on("click", () => emit("click"));
    // The actions are made from `buttons` one to one and in order, so the index is also the place
    // in the caller's list: 1 is the second button.
    notification.on("action", ({ actionIndex }) => emit("button", actionIndex));
    notification.on("close", ({ reason }) => {
      // A notification that leaves the screen stands in the notification centre, and can still be clicked.
      if (reason !== "timedOut") emit("closed");
    });
    return {
      show: () => notification.show(),
      close: () => notification.close(),
      on,
    };
  }

  /** The arguments before a dialog's options: its parent window, or none, since the shell takes no empty one. */
  const over = (parent: DesktopWindow | undefined) => {
    // A parent that is already destroyed counts as none, since the shell would throw on it. The
    // result is spread before the options; the cast lets an empty list pass for the form with a
    // window.
    const window = parentOf(parent);
    return (window && !window.isDestroyed() ? [window] : []) as unknown as [BaseWindow];
  };

  return {
    tray: { create: createTray },
    displays: {
      pointer: () => screen.getCursorScreenPoint(),
      nearest: (point) => displayOf(screen.getDisplayNearestPoint(point)),
      primary: () => displayOf(screen.getPrimaryDisplay()),
    },
    media: {
      // The session keeps one handler of each kind, so a later rule replaces the earlier one.
      setPermissionRule(allows) {
        // Read on each call and not when the services are made, because the shell gives out its
        // default session only once the app is ready.
        const { defaultSession } = shell.session;
        // The check wants its answer returned at once, the request below takes it through a
        // callback. Both ask the same rule, so a page isn't told one thing and given another.
        defaultSession.setPermissionCheckHandler((contents, permission) =>
          allows(pageOf(contents), permission),
        );
        defaultSession.setPermissionRequestHandler((contents, permission, answer) =>
          answer(allows(pageOf(contents), permission)),
        );
        defaultSession.setDisplayMediaRequestHandler(({ frame }, answer) => {
          // A listing that fails counts as one without screens, so the request still gets an
          // answer from the page's own frame instead of being left open. Of several screens the
          // first is taken.
          void listScreens()
            .catch(() => [])
            .then(([screen]) => {
              // Since 14.2, macOS gives the sound also where it refuses the screen. A picture there must be, and the
              // recorder throws it away: its own page will do.
              const video = screen ?? frame;
              // With neither a screen nor a frame, `video` is null and so is the answer: nothing
              // is shared.
              answer(video && { video, audio: "loopback" });
            })
            // The page has gone meanwhile.
            .catch(() => {});
        });
      },
      listScreens: async () => (await listScreens()).map(({ id, name }) => ({ id, name })),
      access: (kind) => shell.systemPreferences.getMediaAccessStatus(kind),
      askForMicrophone: () => shell.systemPreferences.askForMediaAccess("microphone"),
    },
    notifications: { supported: () => shell.Notification.isSupported(), create: createNotification },
    dialogs: {
      async message({ kind, parent, defaultButton, cancelButton, ...same }: MessageOptions) {
        // Closing the dialog without a choice counts as its last button unless the caller names
        // another: for ["Delete", "Cancel"] that is 1, while Enter takes button 0.
        const cancelId = cancelButton ?? same.buttons.length - 1;
        const options = { ...same, type: kind ?? "none", defaultId: defaultButton ?? 0, cancelId };
        return { button: (await dialog.showMessageBox(...over(parent), options)).response };
      },
      async chooseFolder({ title, button, from, parent }) {
        const { filePaths } = await dialog.showOpenDialog(...over(parent), {
          title,
          buttonLabel: button,
          defaultPath: from,
          properties: ["openDirectory", "createDirectory"],
        });
        // A cancelled dialog gives an empty list, which becomes null here.
        return filePaths[0] ?? null;
      },
      async saveFile({ title, suggested, filters, parent }) {
        const options = { title, defaultPath: suggested, filters };
        const { canceled, filePath } = await dialog.showSaveDialog(...over(parent), options);
        return canceled ? null : filePath;
      },
    },
    clipboard: {
      readText: () => clipboard.readText(),
      writeText: (text) => clipboard.writeText(text),
    },
    files: {
      openPath: (path) => shell.shell.openPath(path),
      openAddress: (address) => shell.shell.openExternal(address),
      showInFolder: (path) => shell.shell.showItemInFolder(path),
      trash: (path) => shell.shell.trashItem(path),
    },
    keyStore: {
      available: () => safeStorage.isEncryptionAvailable(),
      encrypt: (text) => safeStorage.encryptString(text),
      // `decryptString` takes a Buffer, so the data is made into one first.
      decrypt: (data) => safeStorage.decryptString(Buffer.from(data)),
    },
    shortcuts: {
      register: (keys, run) => globalShortcut.register(keys, run),
      unregister: (keys) => globalShortcut.unregister(keys),
    },
  };
}

/**
 * Picks the fields that the application knows and leaves the shell's other details of a display
 * behind.
 */
const displayOf = ({ id, bounds, workArea }: Display) => ({ id, bounds, workArea });
