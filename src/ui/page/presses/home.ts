import type { DropDowns } from "../drop-downs.ts";
import type { HomeSearch } from "../home-search.ts";
import type { OrganisationChoice } from "../organisation.ts";
import type { Page } from "../page.ts";
import { DONE, type Presses } from "../press.ts";
import type { SettingsGroups } from "../settings-groups.ts";
import type { Sidebar } from "../sidebar.ts";

type Needs = {
  page: Page;
  search: HomeSearch;
  organisation: OrganisationChoice;
  sidebar: Sidebar;
  groups: SettingsGroups;
  dropDowns: DropDowns;
};

/** Getting around: the sidebar, Home and its search. */
export function homePresses({ page, search, organisation, sidebar, groups, dropDowns }: Needs): Presses {
  const { ui, send, render } = page;
  return {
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
      const id = typeof orgId === "string" ? orgId : null;
      organisation.pick(id);
      dropDowns.close();
      render();
      send("org:view", { orgId: id });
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
    search: ({ query, ...rest }) => ({ ...rest, query: search.asked(String(query ?? "")) }),
    signin: ({ provider }) => ({ provider: provider === "apple" ? "apple" : "google" }),
  };
}
