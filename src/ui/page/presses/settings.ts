import { INTERESTS, type Interest } from "../../state/onboarding.ts";
import { TONE_MAX } from "../../state/settings.ts";
import { OB_STEPS, ORGNAME_MAX, OTHER_MAX, obSkipTo, profInit } from "../../views/onboarding-draft.ts";
import { focusOn, type Page } from "../page.ts";
import { DONE, type Presses } from "../press.ts";
import type { SettingsGroups } from "../settings-groups.ts";

/** Settings and the onboarding: both keep what is chosen here until it is saved. */
export function settingsPresses({ page, groups }: { page: Page; groups: SettingsGroups }): Presses {
  const { root, ui, state, render, send } = page;

  function go(step: number): void {
    const { ob } = ui;
    if (!ob) return;
    ob.step = Math.min(OB_STEPS - 1, Math.max(0, step));
    ob.moved = true;
    (document.activeElement as HTMLElement | null)?.blur();
    render();
    const veil = root.querySelector(".obveil");
    if (veil) veil.scrollTop = 0;
  }

  const flip = (chosen: Record<string, boolean>, key: string) => {
    chosen[key] = !(Object.hasOwn(chosen, key) && chosen[key]);
    return chosen[key];
  };

  const isInterest = (key: unknown): key is Interest => (INTERESTS as readonly unknown[]).includes(key);

  /** "Other" asks at once for what it is. */
  const focusOther = (name: string) => focusOn(root.querySelector(`[data-f="${name}"]`));

  const tap = (a: string) => send("ana:tap", { a });

  return {
    "ob:next": () => {
      tap("ob:next");
      if (ui.ob) go(ui.ob.step + 1);
      return DONE;
    },
    "ob:back": () => {
      tap("ob:back");
      if (ui.ob) go(ui.ob.step - 1);
      return DONE;
    },
    "ob:skip": ({ from }) => {
      tap("ob:skip");
      if (!ui.ob) return DONE;
      if (from === "interests") Object.assign(ui.ob, { interests: {}, other: "" });
      go(obSkipTo(from, ui.ob.step));
      return DONE;
    },
    "ob:interest": ({ key }) => {
      if (!ui.ob || !isInterest(key)) return DONE;
      const isOn = flip(ui.ob.interests, key);
      render();
      if (key === "other" && isOn) focusOther("other");
      return DONE;
    },
    "ob:meet": ({ key }) => {
      if (!ui.ob) return DONE;
      flip(ui.ob.meet, key);
      render();
      return DONE;
    },
    "prof:interest": ({ key }) => {
      if (!isInterest(key)) return DONE;
      ui.prof ??= profInit(state());
      const isOn = flip(ui.prof.interests, key);
      render();
      if (key === "other" && isOn) focusOther("otherInterest");
      return DONE;
    },
    "profile:save": ({ interests, otherInterest, orgName }) => ({
      interests: ui.prof ? INTERESTS.filter((key) => ui.prof!.interests[key] === true) : (interests ?? []),
      otherInterest: String(otherInterest ?? "").slice(0, OTHER_MAX),
      orgName: String(orgName ?? "").slice(0, ORGNAME_MAX),
    }),
    // The words stay here until the application has them: saving may fail.
    "tone:save": (payload) => {
      ui.tone = (ui.tone ?? String(payload.tone ?? "")).slice(0, TONE_MAX);
      return { tone: ui.tone };
    },
    "tone:reset": () => {
      ui.tone = "";
      render();
      return {};
    },
    "settings:group": ({ k }, { control }) => {
      if (k) groups.toggle(k, control);
      return DONE;
    },
    "settings:lang": (payload) => {
      render();
      return payload;
    },
    "notice:toggle": () => {
      ui.noticeOk = !ui.noticeOk;
      render();
      return DONE;
    },
  };
}
