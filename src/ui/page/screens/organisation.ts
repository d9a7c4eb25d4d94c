import { SHARED } from "../../state/home.ts";
import type { UiState } from "../../state/ui-state.ts";
import type { Memory } from "../memory.ts";
import type { Page } from "../page.ts";

export type OrganisationChoice = ReturnType<typeof createOrganisationChoice>;

/**
 * The organisation whose meetings this window shows: the page remembers it, the application follows. This computer's new
 * meetings go there, too, unless their call tells another; its rule decides whether their text may leave the computer.
 * "Shared with me" is a view only, never where new meetings go.
 */
export function createOrganisationChoice({ ui, send }: Pick<Page, "ui" | "send">, memory: Memory) {
  /** The organisation that the application was asked to show and doesn't show yet; undefined: none was asked for. */
  let sent: string | null | undefined;

  return {
    /** The workspace menu; nothing else chooses. */
    pick(id: string | null): void {
      ui.org = id;
      memory.write("org", id);
      sent = id;
      if (id !== null && id !== SHARED) send("org:default", { orgId: id });
    },
    /** Has the application show the organisation that this window remembers. */
    follow(state: UiState): void {
      const { sharedAsk, viewOrg } = state;
      if (sharedAsk && sharedAsk !== ui.sharedAsk) {
        ui.sharedAsk = sharedAsk;
        // "Shared with me" may have been asked for before this window opened: it counts only while it still shows.
        if (viewOrg === SHARED) {
          ui.org = SHARED;
          memory.write("org", SHARED);
          sent = SHARED;
        }
      }
      const { organisations } = state.settings;
      const hasShared = (state.home.sharedTotal ?? 0) > 0;
      if (!state.me || (organisations.length < 2 && !hasShared)) return;
      const isThere = ui.org === SHARED ? hasShared : organisations.some(({ id }) => id === ui.org);
      const want = isThere ? ui.org : null;
      if (want === viewOrg) sent = undefined;
      else if (want !== sent) {
        sent = want;
        send("org:view", { orgId: want });
      }
    },
  };
}
