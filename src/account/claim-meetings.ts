import { ApiError, type Client, isGuest, thisSession } from "../client/index.ts";
import { type Meetings, meetingsWhere } from "../meetings/index.ts";
import type { ServerRecord } from "./server-settings.ts";

type ClaimDeps = {
  client: Pick<Client, "api" | "adoptGuest" | "getMe">;
  store: Meetings;
  settings: ServerRecord;
};

/**
 * Looks for the meetings of a guest who is no longer here:
 * - The answer to the guest's sign-in was lost, although the server may have moved the meetings. Whoever signs in next
 *   gets them only if the server says that they are theirs.
 * - The guest's session was lost, and with it the only way to the server's copies. The meetings go up once more, as the
 *   account's.
 */
export function createClaim({ client, store, settings }: ClaimDeps) {
  const { api } = client;

  async function isOwn(serverId: string): Promise<boolean> {
    try {
      return !(await thisSession(api)(() => api.getMeeting(serverId))).shared;
    } catch (error) {
      if (error instanceof ApiError && [403, 404, 410].includes(error.status)) return false;
      throw error;
    }
  }

  /** Fails where the server can't say: then the question stays. */
  return async (): Promise<void> => {
    const me = client.getMe();
    if (!me || isGuest(me)) return;
    const { joiningGuest } = settings.get();
    const left = meetingsWhere(
      store,
      ({ server }) => server?.guest || (joiningGuest && server?.user === joiningGuest),
    );
    for (const guest of new Set(left.map(({ server }) => server!.user!))) {
      const meetings = left.filter(({ server }) => server?.user === guest);
      const known = meetings.find(({ server }) => server?.id);
      if (guest === me.user.id || (known && (await isOwn(known.server!.id!)))) {
        client.adoptGuest(guest, me);
        continue;
      }
      for (const meeting of meetings) {
        const { guest: _, ...link } = meeting.server!;
        // Somebody else may have them by now.
        meeting.server = guest === joiningGuest ? link : { user: me.user.id };
        store.save(meeting, false);
      }
      if (guest !== joiningGuest) settings.set("backfilledFor", undefined);
    }
    settings.set("joiningGuest", undefined);
  };
}
