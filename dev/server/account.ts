import type { MePatch, Organisation, ReminderSettings, Writing } from "../../src/client/index.ts";
import type { Changes } from "./changes.ts";
import type { People } from "./people.ts";
import { Refusal, type Routes } from "./route.ts";
import type { Sessions } from "./sessions.ts";
import type { Store } from "./store.ts";

const DELETE_REASONS = "none not_useful accuracy hard_to_use privacy other_tool just_trying other".split(" ");

type AccountDeps = {
  store: Store;
  sessions: Sessions;
  people: People;
  changes: Changes;
  now: () => number;
};

/** The person's own: profile, devices, settings, consents, and the end of it all. */
export function accountRoutes({ store, sessions, people, changes, now }: AccountDeps): Routes {
  const time = (ms: number) => new Date(ms).toISOString();

  return {
    "POST /v1/auth/logout": ({ session }) => sessions.end((other) => other === session),

    "GET /v1/me": ({ person }) => people.meOf(person),
    "PATCH /v1/me": ({ person, body }) => {
      const { onboarding, ...said } = body as MePatch;
      const { user } = person;
      Object.assign(user, said, { onboarding: { ...user.onboarding, ...onboarding } });
      return people.meOf(person);
    },
    "POST /v1/me/delete": ({ person, body }) => {
      const { confirm, reason = "none" } = body as { confirm?: string; reason?: string };
      if (confirm !== "DELETE" || !DELETE_REASONS.includes(reason)) throw new Refusal(400, "bad_request");
      for (const { id, held } of store.meetings.values())
        if (held.owner === person.user.id) store.removeMeeting(id);
      people.remove(person);
      return { deleted: true, appleRevoke: person.user.providers?.includes("apple") ? "no_code" : "none" };
    },

    "GET /v1/me/devices": ({ person, session }) => ({
      items: store.accounts.sessions
        .filter(({ userId }) => userId === person.user.id)
        .map(({ device: { id, name, platform }, lastSeenAt }) => {
          return { id, name, platform, current: id === session.device.id, lastSeenAt: time(lastSeenAt) };
        }),
    }),
    "DELETE /v1/me/devices/:id": ({ person, params }) =>
      sessions.end(({ userId, device }) => userId === person.user.id && device.id === params.id),

    "GET /v1/me/settings": ({ person }) => person.settings,
    "PATCH /v1/me/settings": ({ person, body }) => {
      const { reminders } = body as { reminders?: Partial<ReminderSettings> };
      const known = person.settings.reminders;
      for (const [key, value] of Object.entries(reminders ?? {}))
        if (typeof value !== typeof known[key as keyof ReminderSettings])
          throw new Refusal(400, "bad_request", { field: key });
      person.settings = { reminders: { ...known, ...reminders }, updatedAt: time(now()) };
      changes.tellAccount([person.user.id], "settings.changed", {
        type: "settings.changed",
        area: "reminders",
      });
      return person.settings;
    },

    "GET /v1/me/writing": ({ person }) => person.writing,
    "PUT /v1/me/writing": ({ person, body }) => {
      person.writing = { ...person.writing, ...(body as Writing) };
      return person.writing;
    },

    "PUT /v1/orgs/:id/consent": ({ person, params, body }): Organisation => {
      const { allow } = body as { allow: boolean };
      const org = people.organisationOf(person, params.id);
      if (allow && org.kind === "company" && org.cloudPolicy === "no")
        throw new Refusal(403, "policy_closed");
      person.consents[org.id] = allow;
      return people.organisationOf(person, org.id);
    },
    "PUT /v1/orgs/:id/sharing": ({ person, params, body }): Organisation => {
      const company = store.accounts.companies.find(({ id }) => id === params.id);
      if (!company) throw new Refusal(403, "forbidden");
      company.shareOutside = (body as { outside: boolean }).outside;
      return people.organisationOf(person, company.id);
    },
  };
}
