import { createHash, randomBytes } from "node:crypto";
import type { Clock } from "../../src/base/clock.ts";
import type { DeviceBody, Tokens } from "../../src/client/index.ts";
import { type Call, Refusal } from "./route.ts";
import type { Person, Session, Store } from "./store.ts";

const ACCESS_MS = 60 * 60_000;
/** How long the refresh token before the last one is still taken. */
const GRACE_MS = 2 * 60_000;

export type Sessions = ReturnType<typeof createSessions>;

/** Who is signed in where: one session for each device. */
export function createSessions({ accounts }: Store, clock: Clock) {
  function renew(session: Session): Tokens {
    const [accessToken, refreshToken] = [newToken(), newToken()];
    session.access = hashOf(accessToken);
    session.refresh = hashOf(refreshToken);
    session.expiresAt = clock.now() + ACCESS_MS;
    return { accessToken, refreshToken, expiresIn: ACCESS_MS / 1000 };
  }

  function byRefresh(token: unknown): Session | undefined {
    const hash = hashOf(String(token));
    return accounts.sessions.find(
      ({ refresh, previous }) =>
        refresh === hash || (previous?.refresh === hash && previous.until > clock.now()),
    );
  }

  return {
    byRefresh,
    start(person: Person, device: DeviceBody): Tokens {
      const now = clock.now();
      const session = { userId: person.user.id, device, lastSeenAt: now };
      const others = accounts.sessions.filter((other) => other.device.id !== device.id);
      const started: Session = { ...session, access: "", refresh: "", expiresAt: 0 };
      accounts.sessions = [...others, started];
      if (!accounts.knownDevices.includes(device.id)) accounts.knownDevices.push(device.id);
      return renew(started);
    },
    /** Both tokens change. The one that was sent is taken for a while longer: the answer may get lost. */
    refresh(token: unknown): Tokens {
      const session = byRefresh(token);
      if (!session) throw new Refusal(401, "unauthorized");
      session.previous = { refresh: hashOf(String(token)), until: clock.now() + GRACE_MS };
      return renew(session);
    },
    of({ headers }: Pick<Call, "headers">): Session {
      const hash = hashOf(headers.authorization?.replace(/^Bearer /, "") ?? "");
      const session = accounts.sessions.find(({ access }) => access === hash);
      if (!session || session.expiresAt <= clock.now()) throw new Refusal(401, "unauthorized");
      session.lastSeenAt = clock.now();
      return session;
    },
    end(ended: (session: Session) => boolean): void {
      accounts.sessions = accounts.sessions.filter((session) => !ended(session));
    },
    expireAll(): void {
      for (const session of accounts.sessions) session.expiresAt = 0;
    },
  };
}

const newToken = () => randomBytes(24).toString("base64url");
const hashOf = (token: string) => createHash("sha256").update(token).digest("hex");
