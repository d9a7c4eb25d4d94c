import { randomUUID } from "node:crypto";
import type { Me, Organisation } from "../../src/client/index.ts";
import { gateFor } from "./gates.ts";
import { Refusal } from "./route.ts";
import type { Person, Store } from "./store.ts";

/** Who Google or Apple says is there. */
export type Identity = { email: string; name: string };

export type People = ReturnType<typeof createPeople>;

export function createPeople({ accounts }: Store) {
  const byId = (id: string) => accounts.people.find(({ user }) => user.id === id);

  /** Everyone has an organisation of their own; an account is also a member of each company. */
  function organisationsOf(person: Person) {
    const own: Organisation = {
      id: person.personalOrg,
      slug: "personal",
      name: "Personal",
      kind: "personal",
      role: "admin",
      cloudPolicy: "yes",
      processingGroup: 1,
    };
    const companies = person.user.kind === "guest" ? [] : accounts.companies;
    return [own, ...companies].map((org) => {
      const answer = person.consents[org.id];
      return { ...org, consent: answer ?? null, ...gateFor(org, answer) };
    });
  }

  return {
    byId,
    organisationsOf,
    byEmail: (email: string) => accounts.people.find(({ user }) => user.email === email.trim().toLowerCase()),
    organisationOf(person: Person, id: string | undefined): Organisation {
      const org = organisationsOf(person).find((one) => one.id === id);
      if (!org) throw new Refusal(404, "not_found");
      return org;
    },
    meOf(person: Person): Me {
      // The question about AI is the one about the person's own organisation.
      const aiConsent = { allowed: person.consents[person.personalOrg] ?? null };
      return { user: { ...person.user, aiConsent }, organisations: organisationsOf(person) };
    },
    add(kind: "guest" | "account"): Person {
      const person: Person = {
        user: {
          id: randomUUID(),
          kind,
          email: null,
          displayName: null,
          providers: [],
          guestMeetingsLeft: kind === "guest" ? 1 : null,
          guestSigninReason: null,
          analyticsOff: false,
          interests: [],
          otherInterest: null,
          orgName: null,
          onboarding: {},
        },
        personalOrg: randomUUID(),
        consents: {},
        settings: {
          reminders: { enabled: true, digest: true, quietStart: "22:00", quietEnd: "07:00" },
          updatedAt: null,
        },
        writing: { tone: "", instruction: "", style: "" },
        commitments: [],
        given: {},
        recipients: [],
      };
      accounts.people.push(person);
      return person;
    },
    remove(person: Person): void {
      accounts.people = accounts.people.filter((other) => other !== person);
      accounts.sessions = accounts.sessions.filter(({ userId }) => userId !== person.user.id);
    },
  };
}
