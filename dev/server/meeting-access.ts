import { gateForMeeting } from "./gates.ts";
import type { People } from "./people.ts";
import { type PersonCall, Refusal } from "./route.ts";
import type { Person, Store, StoredMeeting } from "./store.ts";
import { sharedWith } from "./views.ts";

export type Access = ReturnType<typeof createAccess>;

/** Who may read and change which meeting, and whether its text may be here at all. */
export function createAccess({ store, people }: { store: Store; people: People }) {
  function readable({ params, person }: PersonCall): StoredMeeting {
    const meeting = store.meetings.get(params.id!);
    const isOwn = meeting?.held.owner === person.user.id;
    if (!meeting || meeting.deletedAt || !(isOwn || sharedWith(meeting, person, people)))
      throw new Refusal(404, "not_found");
    return meeting;
  }

  const gateOf = (filed: { orgId?: string | null; orgState?: string }, person: Person) =>
    gateForMeeting(filed, people.organisationsOf(person));

  return {
    readable,
    own(call: PersonCall): StoredMeeting {
      const meeting = readable(call);
      if (meeting.held.owner !== call.person.user.id) throw new Refusal(403, "forbidden");
      return meeting;
    },
    gateOf,
    /** Refuses a meeting whose text its organisation keeps away from here. */
    mustBeOpen(filed: Parameters<typeof gateOf>[0], person: Person, override: boolean | undefined): void {
      const { gate, overridable } = gateOf(filed, person);
      if (gate === "open" || (override && overridable)) return;
      throw new Refusal(403, overridable ? "consent_required" : "policy_closed", { gate });
    },
  };
}
