import { shareIn, sharesIn, suggestionsIn } from "../answers/sharing.ts";
import { path, type Requests } from "./requests.ts";
import type { ShareBody } from "./sharing-shapes.ts";

/** Who may read a meeting's minutes, and where the account files what others share with it. */
export function sharingEndpoints({ send, record, list }: Requests) {
  return {
    listShares: (id: string) => list({ method: "GET", path: path`/v1/meetings/${id}/shares` }).then(sharesIn),
    /** What the author typed travels in the body only: addresses end up in logs. */
    createShare: (id: string, share: ShareBody) =>
      record({ method: "POST", path: path`/v1/meetings/${id}/shares`, body: share }).then(shareIn),
    deleteShare: (id: string, shareId: string) =>
      send({ method: "DELETE", path: path`/v1/meetings/${id}/shares/${shareId}` }),
    shareSuggestions: (id: string, typed = "") =>
      record({
        method: "POST",
        path: path`/v1/meetings/${id}/share-suggestions`,
        body: { q: typed.slice(0, 80) || undefined },
      }).then(suggestionsIn),
    /** Takes what a mail's link shares into this account. */
    claimShare: (token: string) =>
      send({ method: "POST", path: "/v1/shares/claim", body: { token: token.slice(0, 200) } }),
    fileSharedMeeting: (id: string, orgId: string) =>
      send({ method: "PUT", path: path`/v1/meetings/${id}/filing`, body: { orgId } }),
    unfileSharedMeeting: (id: string) => send({ method: "DELETE", path: path`/v1/meetings/${id}/filing` }),
  };
}
