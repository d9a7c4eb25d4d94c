import { homeSamples } from "./home-samples.ts";
import { liveSamples } from "./live-samples.ts";
import { meetingsSamples } from "./meetings-samples.ts";
import { minutesSamples } from "./minutes-samples.ts";
import { onboardingSamples } from "./onboarding-samples.ts";
import type { Samples } from "./sample.ts";
import { settingsSamples } from "./settings-samples.ts";
import { sheetSamples } from "./sheet-samples.ts";
import { signinSamples } from "./signin-samples.ts";

/** Every screen, sheet and phase of the window. */
export const allSamples: Samples = {
  ...signinSamples,
  ...homeSamples,
  ...meetingsSamples,
  ...liveSamples,
  ...minutesSamples,
  ...settingsSamples,
  ...onboardingSamples,
  ...sheetSamples,
};
