import { ARG } from "../../app/language.ts";
import { attempt } from "../../base/attempt.ts";
import type { UiState } from "../state/ui-state.ts";
import { ACTION_CHANNEL, ACTION_NAME_MAX, STATE_CHANNEL, type WindowBridge } from "./window-channels.ts";

/* Runs before the scripts of the app window's page: states come in here, and actions go out. */

const hearing = new Set<{ run(state: UiState): void }>();

bridgePort.on(STATE_CHANNEL, (state) => {
  for (const { run } of [...hearing]) attempt(() => run(state as UiState));
});

const { send } = bridgePort;
const given = attempt(() => bridgePort.arguments.find((word) => word.startsWith(ARG))?.slice(ARG.length));

const ui: WindowBridge = {
  on(run) {
    if (typeof run !== "function") return () => {};
    // An entry of its own: the same function given twice hears twice, and each ending ends one.
    const entry = { run };
    hearing.add(entry);
    return () => void hearing.delete(entry);
  },
  send(action, payload = null) {
    if (typeof action === "string" && action.length <= ACTION_NAME_MAX) send(ACTION_CHANNEL, action, payload);
  },
  lang: given === "ar" || given === "en" ? given : undefined,
};

bridgePort.expose("ui", ui);
