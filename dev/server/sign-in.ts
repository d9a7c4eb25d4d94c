import type { DeviceBody, Me, Tokens } from "../../src/client/index.ts";
import type { Changes } from "./changes.ts";
import type { Identity, People } from "./people.ts";
import type { Providers } from "./providers.ts";
import { type Call, Refusal, type Routes } from "./route.ts";
import type { Sessions } from "./sessions.ts";
import type { Person, Store, StoredMeeting } from "./store.ts";

type SignInDeps = {
  store: Store;
  people: People;
  sessions: Sessions;
  providers: Providers;
  changes: Changes;
  /** The person's own tasks of a meeting. */
  proposeTasks(person: Person, meeting: StoredMeeting): void;
};

/** The ways in. A guest who signs in keeps the meetings. */
export function signInRoutes({
  store,
  people,
  sessions,
  providers,
  changes,
  proposeTasks,
}: SignInDeps): Routes<Call> {
  const enter = (person: Person, device: DeviceBody): Tokens & { me: Me } => ({
    ...sessions.start(person, device),
    me: people.meOf(person),
  });

  function signIn(provider: "google" | "apple", { email, name }: Identity, { body }: Call) {
    const { device, guestToken } = body as { device: DeviceBody; guestToken?: string };
    const visitor = guestToken && people.byId(sessions.byRefresh(guestToken)?.userId ?? "");
    const guest = visitor && visitor.user.kind === "guest" ? visitor : undefined;
    const known = people.byEmail(email);
    const person = known ?? guest ?? people.add("account");
    const { user } = person;
    if (!known) Object.assign(user, { kind: "account", email: email.toLowerCase(), displayName: name });
    Object.assign(user, { guestMeetingsLeft: null, guestSigninReason: null });
    const isLinked = Boolean(known && !user.providers?.includes(provider));
    user.providers = [...new Set([...(user.providers ?? []), provider])];
    const mergedMeetings = guest ? moveMeetings(guest, person) : 0;
    if (guest && guest !== person) people.remove(guest);
    return { ...enter(person, device), account: { created: !known, linked: isLinked, mergedMeetings } };
  }

  function moveMeetings(guest: Person, person: Person): number {
    const meetings = [...store.meetings.values()].filter(({ held }) => held.owner === guest.user.id);
    for (const meeting of meetings) {
      // Only now has the person a name, by which the minutes know whose task is whose.
      proposeTasks(person, meeting);
      if (guest === person) continue;
      meeting.held.owner = person.user.id;
      if (meeting.orgId === guest.personalOrg) meeting.orgId = person.personalOrg;
      changes.meetingChanged(meeting);
    }
    if (guest !== person) person.commitments.push(...guest.commitments);
    return meetings.filter(({ deletedAt }) => !deletedAt).length;
  }

  return {
    "POST /v1/auth/guest": ({ body }) => {
      const { device } = body as { device: DeviceBody };
      // One guest for each device, for ever.
      if (store.accounts.knownDevices.includes(device.id)) throw new Refusal(403, "signin_required");
      return enter(people.add("guest"), device);
    },
    "POST /v1/auth/google": (call) =>
      signIn("google", providers.identityOf((call.body as { idToken: string }).idToken), call),
    "POST /v1/auth/exchange": (call) =>
      signIn("apple", providers.identityOf((call.body as { code: string }).code), call),
    "POST /v1/auth/refresh": ({ body }) => sessions.refresh((body as { refreshToken: string }).refreshToken),
  };
}
