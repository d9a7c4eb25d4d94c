import { createEvents } from "../../src/desktop/events.ts";
import type {
  Dialogs,
  Icon,
  MenuItem,
  MessageOptions,
  Notification,
  NotificationEvents,
  NotificationOptions,
  Tray,
} from "../../src/desktop/index.ts";
import { type MenuLine, menuLines, pressItem } from "./menu.ts";

/** A dialog that awaits its answer. */
export type OpenDialog = {
  id: number;
  kind: "message" | "folder" | "file";
  title: string;
  message: string;
  detail: string;
  buttons: string[];
  /** The name suggested for a file, or the folder in which the choice begins. */
  suggested: string;
  /** Presses the button with this label. */
  press(label: string): void;
  /** Chooses a folder or file; null closes the dialog without a choice. */
  choose(path: string | null): void;
};

export type ShownNotification = Required<Pick<NotificationOptions, "title" | "body" | "buttons">> & {
  id: number;
  options: NotificationOptions;
  click(): void;
  press(label: string): void;
  /** Puts it away unanswered. */
  dismiss(): void;
};

/** The tray as a person sees it. */
export type TraySight = { icon: Icon; title: string; tooltip: string; menu: MenuLine[] };

type TrayEvents = { click: []; "right click": [] };

/**
 * What surrounds the windows on a desktop and a browser doesn't have: the tray, notifications and dialogs. People see them
 * on the page named Desktop, and tests by way of `sight`.
 */
export function createSurroundings(deps: {
  changed(): void;
  /** A dialog awaits its answer. */
  asked(): void;
  roles: Record<string, () => void>;
}) {
  let lastId = 0;
  const trays: { sight: TraySight; menu: MenuItem[]; press(event: keyof TrayEvents): void }[] = [];
  let notifications: ShownNotification[] = [];
  let dialogs: OpenDialog[] = [];
  let awaiting: ((dialog: OpenDialog) => void)[] = [];

  function createTray(icon: Icon): Tray {
    const { on, emit } = createEvents<TrayEvents>();
    const tray = {
      sight: { icon, title: "", tooltip: "", menu: [] as MenuLine[] },
      menu: [] as MenuItem[],
      press: emit,
    };
    trays.push(tray);
    const change = (part: Partial<TraySight>) => {
      Object.assign(tray.sight, part);
      deps.changed();
    };
    const setMenu = (menu: MenuItem[]) => {
      tray.menu = menu;
      change({ menu: menuLines(menu) });
    };
    return {
      setTitle: (title) => change({ title }),
      setTooltip: (tooltip) => change({ tooltip }),
      setMenu,
      popUpMenu: (menu) => menu && setMenu(menu),
      on,
      destroy() {
        trays.splice(trays.indexOf(tray), 1);
        deps.changed();
      },
    };
  }

  function createNotification(options: NotificationOptions): Notification {
    const { on, emit } = createEvents<NotificationEvents>();
    const { title, body, buttons = [] } = options;
    const leave = () => {
      if (!notifications.includes(shown)) return false;
      notifications = notifications.filter((one) => one !== shown);
      deps.changed();
      return true;
    };
    const shown: ShownNotification = {
      id: ++lastId,
      title,
      body,
      buttons,
      options,
      click: () => leave() && emit("click"),
      press: (label) => {
        if (!buttons.includes(label)) throw new Error(`The notification has no button "${label}".`);
        if (leave()) emit("button", buttons.indexOf(label));
      },
      dismiss: () => leave() && emit("closed"),
    };
    return {
      show() {
        notifications = [...notifications.filter((one) => one !== shown), shown];
        deps.changed();
      },
      close: shown.dismiss,
      on,
    };
  }

  function open<Answer>(
    about: Partial<OpenDialog> & Pick<OpenDialog, "kind">,
    answers: { press(button: number): Answer; choose(path: string | null): Answer },
  ): Promise<Answer> {
    return new Promise((resolve) => {
      const finish = (answer: Answer) => {
        dialogs = dialogs.filter((one) => one !== dialog);
        deps.changed();
        resolve(answer);
      };
      const dialog: OpenDialog = {
        id: ++lastId,
        title: "",
        message: "",
        detail: "",
        buttons: [],
        suggested: "",
        ...about,
        press(label) {
          const button = dialog.buttons.indexOf(label);
          if (button < 0)
            throw new Error(`The dialog has no button "${label}": ${dialog.buttons.join(", ")}`);
          finish(answers.press(button));
        },
        choose: (path) => finish(answers.choose(path)),
      };
      dialogs.push(dialog);
      deps.changed();
      deps.asked();
      const heard = awaiting;
      awaiting = [];
      for (const run of heard) run(dialog);
    });
  }

  const chosen = { press: () => null, choose: (path: string | null) => path };
  const dialogService: Dialogs = {
    message({
      title = "",
      message,
      detail = "",
      buttons,
      cancelButton = buttons.length - 1,
    }: MessageOptions) {
      return open(
        { kind: "message", title, message, detail, buttons },
        { press: (button) => ({ button }), choose: () => ({ button: cancelButton }) },
      );
    },
    chooseFolder: ({ title = "", from = "" }) => open({ kind: "folder", title, suggested: from }, chosen),
    saveFile: ({ title = "", suggested }) => open({ kind: "file", title, suggested }, chosen),
  };

  return {
    tray: { create: createTray },
    notifications: { supported: () => true, create: createNotification },
    dialogs: dialogService,
    /** What a person sees and presses. */
    sight: {
      tray: () => trays.at(-1)?.sight ?? null,
      pressTray: (...labels: string[]) => pressItem(trays.at(-1)?.menu ?? [], labels, deps.roles),
      clickTray: (event: keyof TrayEvents = "click") => trays.at(-1)?.press(event),
      notifications: () => notifications,
      dialogs: () => dialogs,
      /** The open dialog, or the next one. */
      dialog: () =>
        new Promise<OpenDialog>((resolve) => (dialogs[0] ? resolve(dialogs[0]) : awaiting.push(resolve))),
    },
  };
}

export type Surroundings = ReturnType<typeof createSurroundings>;
