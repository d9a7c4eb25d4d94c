import type {
  Commitment,
  CommitmentCreate,
  CommitmentFired,
  CommitmentList,
  CommitmentPatch,
  CommitmentQuery,
} from "./commitment-shapes.ts";
import { path, type Requests } from "./requests.ts";

export function commitmentEndpoints({ send, record, list }: Requests) {
  return {
    listCommitments: ({ status, ...query }: CommitmentQuery = {}) =>
      list<CommitmentList>({
        method: "GET",
        path: "/v1/commitments",
        query: { status: status?.join(","), ...query },
      }),
    createCommitment: (commitment: CommitmentCreate) =>
      record<Commitment>({ method: "POST", path: "/v1/commitments", body: commitment }),
    patchCommitment: (id: string, patch: CommitmentPatch) =>
      record<Commitment>({ method: "PATCH", path: path`/v1/commitments/${id}`, body: patch }),
    /** The first 100 of them; each is confirmed as it was suggested. */
    confirmCommitments: (ids: readonly string[], opId: string) =>
      list<{ items: Commitment[] }>({
        method: "POST",
        path: "/v1/commitments/confirm",
        body: { ids: ids.slice(0, 100), opId },
      }),
    commitmentDraft: (id: string) =>
      record<{ subject: string; body: string }>({
        method: "POST",
        path: path`/v1/commitments/${id}/draft`,
        body: {},
      }),
    commitmentFired: (id: string, fired: CommitmentFired) =>
      send({ method: "POST", path: path`/v1/commitments/${id}/fired`, body: fired }),
  };
}
