import { attempt } from "../base/attempt.ts";

/** The largest count of meetings that is reported. */
export const CAP = 50;
const KEY_HOME = "homeShown";
const KEY_START = "startPressed";
type Key = typeof KEY_HOME | typeof KEY_START;

type FirstRunDeps = {
  /** Flags that are set once for each installation. */
  store?: { get(key: Key): unknown; set(key: Key): void };
  emit?: (event: string, fields: Record<string, unknown>, level: "info") => void;
};

/** The person's meetings as reported; nothing while their list is still loading. */
export function count(meetings: number | null | undefined): number | null {
  return meetings === null || meetings === undefined ? null : Math.min(CAP, meetings);
}

/**
 * Two events of the diagnostics show the maker where new people stop before their first meeting: Home seen for the first
 * time in a run, and the first start that a person of this installation ever asked for. They carry counts and flags only.
 */
export function createFirstRun({ store, emit }: FirstRunDeps = {}) {
  let homeSent = false;
  let startSeen = false;
  let lastCount: number | null = null;

  /** Answers whether the flag was still unset, and sets it. A store that fails costs one more event some day. */
  function reach(key: Key): boolean {
    if (attempt(() => store?.get(key))) return false;
    attempt(() => store?.set(key));
    return true;
  }

  function send<Fields extends Record<string, unknown>>(event: string, fields: Fields): Fields {
    attempt(() => emit?.(event, fields, "info"));
    return fields;
  }

  return {
    homeShown({ meetings, guest }: { meetings?: number | null; guest?: boolean }) {
      const known = count(meetings);
      if (known === null) return null;
      lastCount = known;
      if (homeSent) return null;
      homeSent = true;
      return send("app.home_shown", { meetings: known, guest: guest === true, first: reach(KEY_HOME) });
    },
    /** `auto`: a call started the recording, not the person. */
    startPressed({ via, guest, auto }: { via?: string; guest?: boolean; auto?: boolean }) {
      if (auto || startSeen) return null;
      startSeen = true;
      if (!reach(KEY_START)) return null;
      const route = typeof via === "string" && /^[a-z_]{1,24}$/.test(via) ? via : "unknown";
      return send("app.first_start", { via: route, guest: guest === true, meetings: lastCount ?? -1 });
    },
  };
}
