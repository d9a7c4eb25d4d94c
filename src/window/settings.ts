import type { Device } from "../client/index.ts";
import { type SettingsActions, TONE_MAX, type UiState, type UpdateActions } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Settings = {
  actions: Takes<keyof (SettingsActions & UpdateActions)>;
  state(shown: Shown): Pick<UiState, "settings" | "update" | "engine" | "lang">;
  forget(): void;
  /** Reads what only the server knows, each time the settings open. */
  load(): Promise<void>;
  /** The account's devices, as last read. */
  devices(): Device[];
  loadDevices(): Promise<void>;
};

export function createSettings(_context: WindowContext): Settings {
  return {
    actions: unbuilt(),
    state: () => ({
      settings: {
        sharingSaveFailed: null,
        organisations: [],
        devices: [],
        account: null,
        ai: null,
        backfill: null,
        canTurnOff: false,
        canDeleteAccount: false,
        deleteAccount: null,
        writing: {
          available: false,
          loaded: false,
          tone: "",
          saving: false,
          error: null,
          saved: false,
          max: TONE_MAX,
        },
      },
      update: null,
      engine: null,
      lang: null,
    }),
    forget() {},
    load: async () => {},
    devices: () => [],
    loadDevices: async () => {},
  };
}
