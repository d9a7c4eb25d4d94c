import { randomUUID } from "node:crypto";
import { looksLikeEmail } from "../../src/client/index.ts";
import type { Changes } from "./changes.ts";
import { idOf } from "./items.ts";
import type { Access } from "./meeting-access.ts";
import type { People } from "./people.ts";
import { type PersonCall, Refusal, Reply, type Routes } from "./route.ts";
import type { HeldShare, Person, Store, StoredMeeting } from "./store.ts";

const MOST = 50;

type SharingDeps = { store: Store; people: People; access: Access; changes: Changes; now: () => number };
type ShareRequest = { ref?: string; userId?: string; email?: string; resend?: true };

/** Minutes shown to others: everyone with an account is a member, any other address is outside. */
export function sharingRoutes({ store, people, access, changes, now }: SharingDeps): Routes {
  const shareOf = ({ id, email, name }: HeldShare) => {
    const kind = people.byEmail(email) ? "member" : "email";
    return { id, kind, name, email };
  };
  const outsideAllowed = ({ orgId }: StoredMeeting) =>
    store.accounts.companies.find(({ id }) => id === orgId)?.shareOutside !== false;

  function tell(email: string, data: { id: string; shared: boolean; filed?: true }): void {
    const person = people.byEmail(email);
    if (person) changes.tellAccount([person.user.id], "share.changed", data);
  }

  function suggestions(meeting: StoredMeeting, person: Person, typed = "") {
    const invited = meeting.context?.attendees?.flatMap(({ name, email }) => (email ? { name, email } : []));
    const members = store.accounts.people.map(({ user }) => {
      return { name: user.displayName ?? "", email: user.email ?? "" };
    });
    const wanted = (list: { name: string; email: string; id?: string }[]) =>
      list
        .filter(({ email }) => email && email !== person.user.email)
        .filter(({ name, email }) => `${name} ${email}`.toLowerCase().includes(typed.toLowerCase()))
        .map(({ name, email, id }) => ({
          ref: idOf(email),
          kind: people.byEmail(email) ? "member" : "email",
          name,
          email,
          inMeeting: invited?.some((other) => other.email === email) ?? false,
          ...(id && { recentId: id }),
        }));
    return {
      recent: wanted(person.recipients),
      colleagues: wanted(members),
      attendees: wanted(invited ?? []),
    };
  }

  function addressOf(meeting: StoredMeeting, { person, body }: PersonCall): string {
    const { ref, userId, email } = body as ShareRequest;
    const known = Object.values(suggestions(meeting, person)).flat();
    const address =
      email ?? (userId ? people.byId(userId)?.user.email : known.find((one) => one.ref === ref)?.email);
    if (!address || !looksLikeEmail(address)) throw new Refusal(400, "bad_request", { field: "email" });
    if (address === person.user.email) throw new Refusal(400, "bad_request", { reason: "self" });
    return address.toLowerCase();
  }

  return {
    "GET /v1/meetings/:id/shares": (call) => {
      const meeting = access.own(call);
      const items = meeting.held.shares.map(shareOf);
      return { items, limit: MOST, outsideAllowed: outsideAllowed(meeting) };
    },

    "POST /v1/meetings/:id/shares": (call) => {
      const meeting = access.own(call);
      const { shares } = meeting.held;
      const email = addressOf(meeting, call);
      const known = shares.find((share) => share.email === email);
      if (known) return shareOf(known);
      const member = people.byEmail(email);
      if (!member && !outsideAllowed(meeting)) throw new Refusal(403, "forbidden", { reason: "outside_off" });
      if (shares.length >= MOST) throw new Refusal(409, "conflict", { reason: "share_limit" });

      const name = member?.user.displayName ?? "";
      const at = new Date(now()).toISOString();
      const share = { id: randomUUID(), email, name, at, filedOrgId: null };
      shares.push(share);
      const others = call.person.recipients.filter((recipient) => recipient.email !== email);
      call.person.recipients = [{ id: idOf(email), email, name }, ...others].slice(0, 20);
      changes.meetingChanged(meeting);
      tell(email, { id: meeting.id, shared: true });
      return new Reply(201, shareOf(share));
    },

    "DELETE /v1/meetings/:id/shares/:share": (call) => {
      const meeting = access.own(call);
      const share = meeting.held.shares.find(({ id }) => id === call.params.share);
      if (!share) throw new Refusal(404, "not_found");
      meeting.held.shares = meeting.held.shares.filter((other) => other !== share);
      changes.meetingChanged(meeting);
      tell(share.email, { id: meeting.id, shared: false, ...(share.filedOrgId && { filed: true }) });
    },

    "POST /v1/meetings/:id/share-suggestions": (call) =>
      suggestions(access.own(call), call.person, (call.body as { q?: string }).q),

    "DELETE /v1/orgs/:org/share-recipients/:recipient": ({ person, params }) => {
      person.recipients = person.recipients.filter(({ id }) => id !== params.recipient);
    },

    "PUT /v1/meetings/:id/filing": (call) => file(call, (call.body as { orgId: string }).orgId),
    "DELETE /v1/meetings/:id/filing": (call) => file(call, null),
  };

  /** A reader files a meeting that was shared with them. */
  function file(call: PersonCall, orgId: string | null): void {
    const { person } = call;
    const meeting = access.readable(call);
    const share = meeting.held.shares.find(({ email }) => email === person.user.email);
    if (!share) throw new Refusal(403, "forbidden");
    share.filedOrgId = orgId && people.organisationOf(person, orgId).id;
    changes.meetingChanged(meeting);
  }
}
