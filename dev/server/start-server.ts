import { randomUUID } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { type Clock, systemClock } from "../../src/base/clock.ts";
import type { Organisation } from "../../src/client/index.ts";
import { accountRoutes } from "./account.ts";
import { createChanges } from "./changes.ts";
import { createCommitments } from "./commitments.ts";
import { followUpRoutes } from "./follow-ups.ts";
import { listRoutes } from "./lists.ts";
import { createAccess } from "./meeting-access.ts";
import { meetingRoutes } from "./meetings.ts";
import { createMemory } from "./memory.ts";
import { createMinutes } from "./minutes.ts";
import { publicRoutes, textRoutes } from "./offers.ts";
import { createPeople } from "./people.ts";
import { pieceRoutes } from "./pieces.ts";
import { createProviders, GOOGLE_PATHS } from "./providers.ts";
import { recapRoutes } from "./recap.ts";
import { createRecordings } from "./recording.ts";
import { createServing, type LoggedRequest } from "./serve.ts";
import { createSessions } from "./sessions.ts";
import { sharingRoutes } from "./sharing.ts";
import { signInRoutes } from "./sign-in.ts";
import { openStore, type Store } from "./store.ts";
import { createTroubles } from "./trouble.ts";
import { createViews } from "./views.ts";

export type ServerOptions = {
  /** Keeps all that the server knows; a server started on it again goes on from there. */
  folder: string;
  /** Any free one, unless the server has to come back under its old address. */
  port?: number;
  clock?: Clock;
  /** The address of a speech server for pieces that come as sound; without it none may come. */
  speech?: string;
  /** Every account is a member of these, beside an organisation of its own. */
  companies?: Company[];
  /** Hears of each request just before it is answered. */
  log?: (request: LoggedRequest) => void;
};

export type Company = Pick<Organisation, "slug" | "name" | "cloudPolicy">;

export type MakersServer = Awaited<ReturnType<typeof startServer>>;

/**
 * The maker's server as its client sees it, on this computer: the same calls and answers, minutes by rules in place
 * of a model, and every misbehaviour that a test asks for.
 */
export async function startServer(options: ServerOptions) {
  const { folder, port = 0, clock = systemClock, speech, companies = [], log } = options;
  const { now } = clock;
  const store = openStore(folder);
  foundCompanies(store, companies);
  const people = createPeople(store);
  const sessions = createSessions(store, clock);
  const changes = createChanges({ store, clock });
  const access = createAccess({ store, people });
  const memory = createMemory(store);
  const views = createViews({ people, memory, now });
  const providers = createProviders({ email: "sarah@quorvane.example", name: "Sarah Haddad" });
  const commitments = createCommitments({ store, changes, now });
  const minutes = createMinutes({ store, people, access, changes, written: commitments.propose });
  const recordings = createRecordings({ store, access, changes });
  const troubles = createTroubles(clock);

  const serve = createServing({
    open: {
      ...publicRoutes({ hasSpeech: Boolean(speech) }),
      ...providers.routes,
      ...signInRoutes({ store, people, sessions, providers, changes, proposeTasks: commitments.propose }),
    },
    signedIn: {
      ...accountRoutes({ store, sessions, people, changes, now }),
      ...textRoutes,
      ...listRoutes({ store, people, views, now }),
      ...meetingRoutes({ store, access, changes, views, now }),
      ...pieceRoutes({ access, changes, speech }),
      ...minutes.routes,
      ...recapRoutes({ access, store }),
      ...followUpRoutes({ store, access, changes, views, memory, now }),
      ...sharingRoutes({ store, people, access, changes, now }),
      ...commitments.routes,
      ...recordings.routes,
    },
    sessions,
    people,
    troubles,
    save: store.saveAccounts,
    log,
  });

  const server = createServer((request, response) => void serve(request, response));
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  minutes.release();
  recordings.goOn();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    /** Google's two addresses, which this server plays as well. */
    google: { authorize: url + GOOGLE_PATHS.authorize, token: url + GOOGLE_PATHS.token },
    control: {
      trouble: troubles.add,
      /** Every access token has run out; those who refresh go on. */
      expireTokens() {
        sessions.expireAll();
        changes.closeStreams();
      },
      closeStreams: changes.closeStreams,
      holdMinutes: minutes.hold,
      releaseMinutes: minutes.release,
      /** An administrator changes a company's rule. */
      setPolicy(slug: string, cloudPolicy: Organisation["cloudPolicy"]): void {
        for (const company of store.accounts.companies)
          if (company.slug === slug) Object.assign(company, { cloudPolicy });
      },
      /** Who sits at the browser when it next signs in, or the error that it brings back. */
      signInAs: providers.signInAs,
    },
    async stop(): Promise<void> {
      minutes.hold();
      const closed = new Promise((done) => server.close(done));
      server.closeAllConnections();
      await closed;
    },
  };
}

/** A company keeps its id and its members' answers when the server comes back with another policy for it. */
function foundCompanies({ accounts }: Store, companies: Company[]): void {
  accounts.companies = companies.map((company) => ({
    id: randomUUID(),
    kind: "company",
    role: "admin",
    shareOutside: true,
    processingGroup: 1,
    ...accounts.companies.find(({ slug }) => slug === company.slug),
    ...company,
  }));
}
