import type { Desktop, MenuItem } from "../desktop/index.ts";
import type { TrayWords } from "../words/tray.ts";
import { ENGINE_NAMES, ENGINES, type EngineName, type LoadedSettings } from "./settings.ts";
import type { WritingFiles } from "./writing-files.ts";

type WritingMenuDeps = {
  desktop: Pick<Desktop, "app" | "dialogs" | "files">;
  files: WritingFiles;
  /** Makes those of the files that are missing. */
  makeFiles(): void;
  release: boolean;
  platformId: string;
  /** Right Shift can be heard on this computer. */
  hasShift(): boolean;
  isEnabled(): boolean;
  setEnabled(on: boolean): void;
  /** The companion could not be started. */
  isUnavailable(): boolean;
  /** The application works with the maker's server. */
  hasServer(): boolean;
  openSettings(): void;
  settings(): LoadedSettings;
  isServerEngine(settings: LoadedSettings): boolean;
  chooseEngine(engine: EngineName): void;
  resetInstruction(): void;
  usage(): string;
};

const SEPARATOR: MenuItem = { type: "separator" };

/** The tray's submenu of the rewrite. The engines, the files and the report are the owner's, and in English. */
export function writingMenu(deps: WritingMenuDeps, T: TrayWords): MenuItem[] {
  const isEnabled = deps.isEnabled();
  const toggle: MenuItem[] = deps.hasShift()
    ? [
        {
          label: T.shiftToggle,
          type: "checkbox",
          checked: isEnabled,
          click: () => deps.setEnabled(!isEnabled),
        },
        ...(deps.isUnavailable() ? [{ label: T.shiftUnavailable, enabled: false }] : []),
      ]
    : [];
  const tone = deps.hasServer() ? [{ label: T.setTone, click: deps.openSettings }] : [];
  const submenu = deps.release ? [...toggle, ...tone] : [...toggle, SEPARATOR, ...ownersItems(deps)];
  return submenu.length > 0 ? [{ label: T.writing, submenu }] : [];
}

function ownersItems(deps: WritingMenuDeps): MenuItem[] {
  const { desktop, files, platformId } = deps;
  const settings = deps.settings();
  const { engine, models, isUnreadable } = settings;
  const open = (file: string) => () => {
    deps.makeFiles();
    void desktop.files.openPath(file);
  };
  const here = ` (nothing leaves this ${platformId === "win32" ? "computer" : "Mac"})`;
  const { cloud } = ENGINES[engine];
  return [
    { label: "Edit my style…", click: open(files.style) },
    { label: "Edit the instruction…", click: open(files.instruction) },
    { label: "Reset the instruction to the default", click: deps.resetInstruction },
    SEPARATOR,
    {
      label: "Engine",
      submenu: ENGINE_NAMES.map((name) => ({
        label: ENGINES[name].label + (ENGINES[name].cloud ? "" : here),
        type: "radio" as const,
        checked: name === engine && !isUnreadable,
        click: () => deps.chooseEngine(name),
      })),
    },
    ...(deps.isServerEngine(settings) ? [{ label: "Engine: Kavo (the server)", enabled: false }] : []),
    {
      label: `Model: ${engine === "local" ? "the local model" : `${models[engine]} (change…)`}`,
      enabled: cloud,
      click: open(files.settings),
    },
    SEPARATOR,
    {
      label: "Usage…",
      click() {
        desktop.app.bringToFront();
        void desktop.dialogs.message({
          kind: "info",
          title: "Writing",
          message: "How often you used the rewrite",
          detail: deps.usage(),
          buttons: ["OK"],
        });
      },
    },
  ];
}
