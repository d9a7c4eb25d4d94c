import assert from "node:assert/strict";
import test from "node:test";
import { isMailDraft, mailDraft } from "./recap-mail.ts";
import { diagCode, errorKey, looksLikeEmail } from "./share-failure.ts";

test("a recap becomes a mail that nobody receives yet", () => {
  assert.deepEqual(mailDraft("Budget\r\nBcc: x", " One\rTwo & three\r\n", "darwin"), {
    url: "mailto:?subject=Budget%20Bcc%3A%20x&body=One%0D%0ATwo%20%26%20three",
    body: true,
  });
  assert.deepEqual(mailDraft("x".repeat(300), " ", "darwin"), {
    url: `mailto:?subject=${"x".repeat(200)}`,
    body: false,
  });
  const long = "م".repeat(400);
  assert.equal(mailDraft("S", long, "win32").body, false);
  assert.equal(mailDraft("S", long, "darwin").body, true);
  assert.equal(mailDraft("S", "broken \ud83d", "darwin").body, true);
});

test("only such a draft is opened as one", () => {
  assert.equal(isMailDraft(mailDraft("a b", "c d").url), true);
  for (const address of [
    "mailto:a@b.example?subject=x",
    "https://x?mailto:?subject=",
    "mailto:?subject=a b",
    null,
  ])
    assert.equal(isMailDraft(address), false);
});

test("a failed share has its line and its word for diagnostics", () => {
  for (const [code, details, key, word] of [
    ["forbidden", { reason: "outside_off" }, "outsideOff", "outside_off"],
    ["conflict", { reason: "share_limit" }, "meetingLimit", "share_limit"],
    ["rate_limited", { reason: "share_daily" }, "dailyLimit", "share_daily"],
    ["rate_limited", undefined, "shareFailed", "rate_limited"],
    ["bad_request", { field: "email" }, "invalidEmail", "bad_request"],
    ["bad_request", { field: "email", reason: "self" }, "selfShare", "self"],
    ["not_found", { reason: "Sara Smith" }, "shareFailed", "not_found"],
    ["", "text", "shareFailed", "other"],
  ] as const)
    assert.deepEqual([errorKey({ code, details }), diagCode({ code, details })], [key, word], code);
  assert.equal(diagCode(null), "other");
});

test("what looks like an address", () => {
  for (const good of [" sara.k@mail.acme.example ", "a@b.io"]) assert.equal(looksLikeEmail(good), true, good);
  for (const bad of [
    "a@b.c",
    "a b@c.io",
    "a@b",
    "@b.io",
    "a@b@c.io",
    "<a@b.io>",
    `${"a".repeat(250)}@b.io`,
    null,
  ])
    assert.equal(looksLikeEmail(bad), false, String(bad));
});
