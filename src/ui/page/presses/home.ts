import type { DropDowns } from "../menus/drop-downs.ts";
import type { Page } from "../page.ts";
import type { HomeSearch } from "../screens/home-search.ts";
import type { OrganisationChoice } from "../screens/organisation.ts";
import type { SettingsGroups } from "../screens/settings-groups.ts";
import type { Sidebar } from "../screens/sidebar.ts";
import { DONE, type Presses } from "./press.ts";

type Needs = {
  page: Page;
  search: HomeSearch;
  organisation: OrganisationChoice;
  sidebar: Sidebar;
  groups: SettingsGroups;
  dropDowns: DropDowns;
};

/** What the page itself does about presses in the sidebar, on Home and in its search. */
export function homePresses({ page, search, organisation, sidebar, groups, dropDowns }: Needs): Presses {
  const { root, ui, send, render } = page;

  /** Remembers the order of Home's tasks: a ticked one stays in its place, so that the next one doesn't move. */
  function tick<Payload>(payload: Payload): Payload {
    const idsIn = (list: Element) =>
      [...list.querySelectorAll<HTMLElement>("[data-item]")].map(({ dataset }) => dataset.item!);
    const lists = [...root.querySelectorAll<HTMLElement>("#pick [data-list]")];
    ui.places ??= Object.fromEntries(lists.map((list) => [list.dataset.list, idsIn(list)]));
    return payload;
  }

  return {
    todo: tick,
    "commit:done": tick,
    "home:pick": ({ k }) => {
      search.pick(k);
      return DONE;
    },
    "home:pick:close": () => {
      search.clearPick();
      search.focusQuietly();
      return DONE;
    },
    "home:pick:more": () => {
      ui.pickAll = true;
      render();
      return DONE;
    },
    "side:toggle": () => {
      sidebar.toggle();
      return DONE;
    },
    "org:pick": ({ orgId }) => {
      organisation.pick(orgId);
      dropDowns.close();
      render();
      send("org:view", { orgId });
      return DONE;
    },
    nav: (payload) => {
      if (payload.view === "meetings") {
        Object.assign(ui, { tab: null, toTop: true, preview: null });
        return payload;
      }
      ui.tab = payload.view === "home" && payload.id === "meetings" ? "meetings" : null;
      if (payload.view === "settings" && payload.to === "tone") {
        ui.scrollTo = "toneh";
        groups.set("writing", true);
      }
      send("nav", payload);
      render();
      if (ui.tab) search.focus();
      return DONE;
    },
    search: ({ query, ...rest }) => ({ ...rest, query: search.asked(query) }),
    signin: ({ provider }) => ({ provider: provider === "apple" ? "apple" : "google" }),
  };
}
