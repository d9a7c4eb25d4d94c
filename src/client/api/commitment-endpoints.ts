import { commitmentIn, commitmentListIn, commitmentsIn } from "../answers/commitment.ts";
import { str } from "../answers/fields.ts";
import { failure } from "./api-error.ts";
import type {
  Commitment,
  CommitmentCreate,
  CommitmentFired,
  CommitmentPatch,
  CommitmentQuery,
} from "./commitment-shapes.ts";
import { type ApiRequest, path, type Requests } from "./requests.ts";

/** The account's tasks with a time, their reminders, and the mail that does a task. */
export function commitmentEndpoints({ send, record, list }: Requests) {
  /** The server does the same write only once: a cut answer is asked for again. */
  async function write(request: ApiRequest): Promise<Commitment> {
    const item = commitmentIn(await record(request));
    if (!item) throw failure("network");
    return item;
  }

  return {
    listCommitments: ({ status, ...query }: CommitmentQuery = {}) =>
      list({
        method: "GET",
        path: "/v1/commitments",
        query: { status: status?.join(","), ...query },
      }).then(commitmentListIn),
    createCommitment: (commitment: CommitmentCreate) =>
      write({ method: "POST", path: "/v1/commitments", body: commitment }),
    patchCommitment: (id: string, patch: CommitmentPatch) =>
      write({ method: "PATCH", path: path`/v1/commitments/${id}`, body: patch }),
    /** The first 100 of them; each is confirmed as it was suggested. */
    confirmCommitments: (ids: readonly string[], opId: string) =>
      list({
        method: "POST",
        path: "/v1/commitments/confirm",
        body: { ids: ids.slice(0, 100), opId },
      }).then(({ items }) => commitmentsIn(items)),
    commitmentDraft: (id: string) =>
      record({
        method: "POST",
        path: path`/v1/commitments/${id}/draft`,
        body: {},
      }).then(({ subject, body }) => ({ subject: str(subject, 300), body: str(body, 8000) })),
    commitmentFired: (id: string, fired: CommitmentFired) =>
      send({ method: "POST", path: path`/v1/commitments/${id}/fired`, body: fired }),
  };
}
