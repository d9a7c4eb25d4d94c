/*
 * Creates every part of the window from one shared context and gathers them under fixed names.
 * Other code reaches a part through `context.slices`; `buildState`, for example, asks most of them
 * for their share of the state and merges the answers. The properties are evaluated from top to
 * bottom, so their order is also the order of creation. A new part needs an entry in the type and
 * one in `makeSlices`, placed where its account data should be forgotten.
 */
import { type AccountDeletion, createAccountDeletion } from "./account/delete-account.ts";
import { createOnboarding, type OnboardingSlice } from "./account/onboarding.ts";
import { createSignInScreen, type SignInScreen } from "./account/sign-in-screen.ts";
import { createSignOut, type SignOut } from "./account/sign-out.ts";
import { type Cards, createCards } from "./cards/cards.ts";
import { createDecisions, type Decisions } from "./cards/decisions.ts";
import type { WindowContext } from "./context.ts";
import { createHome, type HomeSlice } from "./lists/home.ts";
import { createMeetingsList, type MeetingsList } from "./lists/meetings-list.ts";
import { createFollow, type Follow } from "./live/follow.ts";
import { createLive, type Live } from "./live/live.ts";
import { createRecordingSlice, type RecordingSlice } from "./live/recording.ts";
import { createMinutes, type Minutes } from "./minutes/minutes.ts";
import { createRecap, type Recap } from "./minutes/recap.ts";
import { createSpeakers, type Speakers } from "./minutes/speakers.ts";
import { createNavigation, type Navigation } from "./navigation.ts";
import { createDevices, type Devices } from "./settings/devices.ts";
import { createPermissionRows, type PermissionRows } from "./settings/permission-rows.ts";
import { createSettings, type Settings } from "./settings/settings.ts";
import { createSharing, type Sharing } from "./sharing/sharing.ts";
import { createOnTimeSlice, type OnTimeSlice } from "./tasks/on-time.ts";

/** The parts of the app window; `context.ts` says what each of them does. */
export type Slices = {
  decisions: Decisions;
  cards: Cards;
  onTime: OnTimeSlice;
  recap: Recap;
  /**
   * Uses `home` and `navigation`, which are created after it. That works because `createSharing`
   * only keeps a reference to the slices and reads them when an action runs, not while it is being
   * created.
   */
  sharing: Sharing;
  follow: Follow;
  meetingsList: MeetingsList;
  home: HomeSlice;
  devices: Devices;
  settings: Settings;
  onboarding: OnboardingSlice;
  permissions: PermissionRows;
  signIn: SignInScreen;
  signOut: SignOut;
  accountDeletion: AccountDeletion;
  recording: RecordingSlice;
  live: Live;
  minutes: Minutes;
  speakers: Speakers;
  /**
   * `buildState` calls its `settle` before it asks the other slices, since they are all given the
   * result.
   */
  navigation: Navigation;
};

/** In the order in which they forget an account: first what is still owed to it. */
export const makeSlices = (context: WindowContext): Slices => ({
  decisions: createDecisions(context),
  cards: createCards(context),
  onTime: createOnTimeSlice(context),
  recap: createRecap(context),
  sharing: createSharing(context),
  follow: createFollow(context),
  meetingsList: createMeetingsList(context),
  home: createHome(context),
  devices: createDevices(context),
  settings: createSettings(context),
  onboarding: createOnboarding(context),
  permissions: createPermissionRows(context),
  signIn: createSignInScreen(context),
  signOut: createSignOut(context),
  accountDeletion: createAccountDeletion(context),
  recording: createRecordingSlice(context),
  live: createLive(context),
  minutes: createMinutes(context),
  speakers: createSpeakers(context),
  navigation: createNavigation(context),
});
