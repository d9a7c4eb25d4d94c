import { TONE_MAX } from "../../state/settings.ts";
import {
  interestKey,
  interestsNow,
  OB_STEPS,
  ORGNAME_MAX,
  OTHER_MAX,
  obSkipTo,
} from "../../views/onboarding-draft.ts";
import { fieldOf, focusOn, type Page } from "../page.ts";
import type { SettingsGroups } from "../screens/settings-groups.ts";
import { DONE, type Presses } from "./press.ts";

/** Presses in Settings and the onboarding: the page keeps what is chosen there until it is saved. */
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
    chosen[key] = !chosen[key];
    return chosen[key];
  };

  /** After "Other" the person types what it is. */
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
      if (!ui.ob) return DONE;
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
      const isOn = flip(interestsNow(state(), ui), key);
      ui.unsaved.words[interestKey(key)] = isOn ? "on" : "off";
      render();
      if (key === "other" && isOn) focusOther("otherInterest");
      return DONE;
    },
    "profile:save": ({ interests, otherInterest = "", orgName = "" }) => ({
      interests,
      otherInterest: otherInterest.slice(0, OTHER_MAX),
      orgName: orgName.slice(0, ORGNAME_MAX),
    }),
    "tone:save": ({ tone }) => ({ tone: tone.slice(0, TONE_MAX) }),
    "tone:reset": () => {
      const field = fieldOf(root, "tone", "tone");
      if (field) field.value = "";
      render();
      return {};
    },
    "settings:group": ({ k }, { control }) => {
      if (k) groups.toggle(k, control);
      return DONE;
    },
    "notice:toggle": () => {
      ui.noticeOk = !ui.noticeOk;
      render();
      return DONE;
    },
  };
}
