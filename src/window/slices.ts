import { type Cards, createCards } from "./cards.ts";
import type { WindowContext } from "./context.ts";
import { createDecisions, type Decisions } from "./decisions.ts";
import { createDeletion, type Deletion } from "./deletion.ts";
import { createDevices, type Devices } from "./devices.ts";
import { createFollow, type Follow } from "./follow.ts";
import { createHome, type HomeSlice } from "./home.ts";
import { createLive, type Live } from "./live.ts";
import { createMeetingsList, type MeetingsList } from "./meetings-list.ts";
import { createMinutes, type Minutes } from "./minutes.ts";
import { createNavigation, type Navigation } from "./navigation.ts";
import { createOnTimeSlice, type OnTimeSlice } from "./on-time.ts";
import { createOnboarding, type OnboardingSlice } from "./onboarding.ts";
import { createPermissionRows, type PermissionRows } from "./permission-rows.ts";
import { createRecap, type Recap } from "./recap.ts";
import { createRecordingSlice, type RecordingSlice } from "./recording.ts";
import { createSettings, type Settings } from "./settings.ts";
import { createSharing, type Sharing } from "./sharing.ts";
import { createSignInScreen, type SignInScreen } from "./sign-in-screen.ts";
import { createSignOut, type SignOut } from "./sign-out.ts";
import { createSpeakers, type Speakers } from "./speakers.ts";

export type Slices = {
  decisions: Decisions;
  cards: Cards;
  onTime: OnTimeSlice;
  recap: Recap;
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
  deletion: Deletion;
  recording: RecordingSlice;
  live: Live;
  minutes: Minutes;
  speakers: Speakers;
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
  deletion: createDeletion(context),
  recording: createRecordingSlice(context),
  live: createLive(context),
  minutes: createMinutes(context),
  speakers: createSpeakers(context),
  navigation: createNavigation(context),
});
