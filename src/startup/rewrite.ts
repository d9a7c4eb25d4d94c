import { serverRecord } from "../account/index.ts";
import { createRewrite } from "../rewrite/index.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/** Two taps of Right Shift rewrite the text being typed, wherever that is. */
export function addRewrite(run: Run, { pill, rewriting }: Pick<Parts, "pill" | "rewriting">) {
  const { account, cfg, saveCfg, diag } = run;
  const rewrite = createRewrite({
    ...run,
    ...rewriting,
    pill,
    report: diag.emit,
    api() {
      const api = account.isOn() ? account.client()?.api : undefined;
      return api?.signedIn ? api : null;
    },
    hasServer: account.isOn,
    record: serverRecord(cfg, saveCfg),
    openSettings: () => void account.openApp("settings"),
    rebuildTray: () => run.rebuildTray(),
  });
  return { ...rewrite, tray: { writing: rewrite.menu } };
}
