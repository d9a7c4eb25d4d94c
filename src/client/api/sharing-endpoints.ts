import type { Share, ShareBody, ShareList, ShareSuggestions } from "./meeting-shapes.ts";
import { path, type Requests } from "./requests.ts";

export function sharingEndpoints({ send, record, list }: Requests) {
  return {
    listShares: (id: string) => list<ShareList>({ method: "GET", path: path`/v1/meetings/${id}/shares` }),
    /** What the author typed travels in the body only: addresses end up in logs. */
    createShare: (id: string, share: ShareBody) =>
      record<Share>({ method: "POST", path: path`/v1/meetings/${id}/shares`, body: share }),
    deleteShare: (id: string, shareId: string) =>
      send({ method: "DELETE", path: path`/v1/meetings/${id}/shares/${shareId}` }),
    shareSuggestions: (id: string, typed = "") =>
      record<ShareSuggestions>({
        method: "POST",
        path: path`/v1/meetings/${id}/share-suggestions`,
        body: { q: typed.slice(0, 80) || undefined },
      }),
    /** Takes what a mail's link shares into this account. */
    claimShare: (token: string) =>
      send({ method: "POST", path: "/v1/shares/claim", body: { token: token.slice(0, 200) } }),
    fileSharedMeeting: (id: string, orgId: string) =>
      send({ method: "PUT", path: path`/v1/meetings/${id}/filing`, body: { orgId } }),
    unfileSharedMeeting: (id: string) => send({ method: "DELETE", path: path`/v1/meetings/${id}/filing` }),
  };
}
