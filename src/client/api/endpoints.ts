import { accountEndpoints } from "./account-endpoints.ts";
import { commitmentEndpoints } from "./commitment-endpoints.ts";
import { followupEndpoints } from "./followup-endpoints.ts";
import { meetingEndpoints } from "./meeting-endpoints.ts";
import type { Requests } from "./requests.ts";
import { sharingEndpoints } from "./sharing-endpoints.ts";

/** One method for each thing that the maker's server does. */
export function createEndpoints(requests: Requests) {
  return {
    ...accountEndpoints(requests),
    ...meetingEndpoints(requests),
    ...followupEndpoints(requests),
    ...sharingEndpoints(requests),
    ...commitmentEndpoints(requests),
  };
}
