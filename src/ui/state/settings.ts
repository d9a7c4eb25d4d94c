import type { LanguageChoice } from "../../app/language.ts";
import type { Organisation } from "../../client/api/account-shapes.ts";
import type { EngineStatus } from "../../platform/engine-status.ts";
import { TONE_MAX } from "../../words/writing.ts";
import type { AccountView, DeleteAccountView } from "./account.ts";
import type { OnTimeSettings } from "./on-time.ts";
import type { AiView } from "./onboarding.ts";

/** What Settings shows. The language, the permissions and the person's work stand beside it, in `ui-state.ts`. */
export type SettingsView = {
  /** The organisation whose sharing switch could not be saved. */
  sharingSaveFailed: string | null;
  organisations: OrganisationView[];
  devices: DeviceView[];
  account: AccountView | null;
  ai: AiView | null;
  backfill: BackfillView | null;
  /** This copy may do without the server. */
  canTurnOff: boolean;
  canDeleteAccount: boolean;
  deleteAccount: DeleteAccountView | null;
  writing: WritingView;
  analytics?: { on: boolean };
  ontime?: OnTimeSettings;
};

export type OrganisationView = Pick<
  Organisation,
  "id" | "slug" | "name" | "kind" | "gate" | "shareOutside"
> & {
  role: "admin" | "member";
};

export type DeviceView = {
  id: string;
  name: string;
  platform: string;
  current?: boolean;
  lastSeenAt?: string | null;
};

/** Meetings from before the account on their way up to it. */
export type BackfillView = {
  state: "running" | "finished" | "failed";
  done: number;
  skipped: number;
  failed: number;
};

export { TONE_MAX };

/** In the person's own words, how their texts are rewritten. */
export type WritingView = {
  available: boolean;
  loaded: boolean;
  tone: string;
  saving: boolean;
  error: string | null;
  saved: boolean;
  max: typeof TONE_MAX;
};

/** The speech package's line, while there is something to say about it. */
export type EngineView = {
  state: Exclude<EngineStatus["state"], "idle" | "ready">;
  pct: number;
  text: string;
  problem: boolean;
};

export { CHOICES as LANGUAGE_CHOICES, type LanguageChoice, type LanguageView } from "../../app/language.ts";

/** The maker's pages that the window may open. */
export type PageKey = "privacy" | "terms" | "website" | "download" | "support" | "email";

export type SettingsActions = {
  "settings:lang": { choice: LanguageChoice };
  "ai:set": { allow: boolean; via?: "minutes" | "settings" };
  "tone:save": { tone: string };
  "tone:reset": undefined;
  "analytics:set": { on: boolean };
  "device:revoke": { deviceId: string };
  "settings:server": { enabled: false };
  "open:link": { key: PageKey };
};
