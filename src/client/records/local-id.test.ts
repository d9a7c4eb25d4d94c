import assert from "node:assert/strict";
import { test } from "node:test";
import { localIdFor } from "./local-id.ts";

test("a meeting keeps the id that it was recorded under, unless that would lead out of its folder", () => {
  const id = "0B7E4A52-5c1d-4f0e-9a63-2d8c7f1e6b90";
  for (const localId of ["m-2026.11", "a", "x".repeat(80)])
    assert.equal(localIdFor({ id, localId }), localId);
  for (const localId of [undefined, "", "..", "a..b", ".a", "a.", "a/b", "a\\b", "C:", "x".repeat(81)])
    assert.equal(localIdFor({ id, ...(localId !== undefined && { localId }) }), "srv-0b7e4a525c1d", localId);
  assert.match(localIdFor({ id: "" }), /^srv-[0-9a-f]{12}$/);
});
