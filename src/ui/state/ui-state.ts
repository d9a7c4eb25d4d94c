import type { Me } from "../../client/api/account-shapes.ts";
import type { CapsuleState } from "../../record/capsule.ts";
import type { SigninView } from "./account.ts";
import type { CardFailure } from "./cards.ts";
import type { UnlinkView } from "./decisions.ts";
import type { HomeView, SearchView } from "./home.ts";
import type { FollowView, LiveScreenView } from "./live.ts";
import type { MeetingFilters, MeetingsView } from "./meetings.ts";
import type { MeetingView } from "./minutes.ts";
import type { CommitmentDraft } from "./on-time.ts";
import type { OnboardingView } from "./onboarding.ts";
import type { PermsView } from "./permissions.ts";
import type { RecapView } from "./recap.ts";
import type { RecordNotice } from "./recording.ts";
import type { EngineView, LanguageView, SettingsView } from "./settings.ts";
import type { ShareNote, ShareSheetView } from "./sharing.ts";
import type { UpdateView } from "./update.ts";
import type { Unsaved } from "./window-ui.ts";

/**
 * All that the window shows, built anew and sent whole after every change: a page that has just loaded needs
 * nothing else. What only the page knows, such as its open menus, is not in here.
 */
export type UiState = {
  /** The version of this format. */
  v: 1;
  /** The answers to cards that were taken, by their keys; the newest 60. */
  cardAck: string[];
  cardFailed: CardFailure[];
  /** An account or a guest. */
  signedIn: boolean;
  me: Me | null;
  view: ShownView;
  notice: Notice | null;
  update: UpdateView | null;
  engine: EngineView | null;
  /** Only where its rows are shown: during the onboarding, and in the settings. */
  perms: PermsView | null;
  lang: LanguageView | null;
  activeMeeting: CapsuleState | null;
  signin: SigninView;
  recordNotice: RecordNotice | null;
  dmUnlink?: Record<string, UnlinkView>;
  /** The question whether to end the meeting before signing out is up. */
  signOutAsk: boolean;
  home: HomeView;
  otDraft?: CommitmentDraft;
  /** An organisation's id, or "shared" for what others shared with the account; null: everything. */
  viewOrg: string | null;
  share: ShareSheetView | null;
  shareNote: ShareNote | null;
  recap: RecapView | null;
  /** Grows each time a link asks for "Shared with me". */
  sharedAsk?: number;
  meetings: MeetingsView | null;
  search: SearchView | null;
  /** The meeting in progress here, on every view; else one that is followed from another device. */
  live: LiveScreenView | FollowView | null;
  meeting: MeetingView | null;
  onboarding: OnboardingView | null;
  settings: SettingsView;
  /** What the page before this one held; from then on the page knows better. */
  unsaved?: Unsaved;
};

/** The screens that the person can go to; the others stand over them while they are needed. */
export const STORED_VIEWS = ["home", "live", "meeting", "meetings", "settings"] as const;
export type StoredView = (typeof STORED_VIEWS)[number];
export type ShownView = StoredView | "signin" | "onboarding";

/** The banner's line. The page has words of its own for some codes, and translates the English text of the others. */
export type Notice = { kind: "info" | "error"; code: string; text: string };

export type NavigationActions = {
  /** `to` is a place inside the screen, which only the page reads. */
  nav: {
    view: StoredView | "signin";
    id?: string;
    to?: string;
    filters?: Partial<MeetingFilters>;
    retry?: boolean;
  };
};
