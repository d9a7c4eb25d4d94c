/*
 * Runs rewrites and style syncs against a development server started for each test that needs one,
 * with writers whose files lie in folders and whose messages are collected in `seen`. `rewriteOf`
 * gives back the text, the outcome and the reason or engine in one line, so one comparison covers
 * all three. Several tests change the `given` object after the writer is made, which is how a
 * server appears or changes halfway. Others start a second writer on the same home folder or
 * record, to play a restart or another person at the same computer.
 */
import assert from "node:assert/strict";
import { rmSync, utimesSync, writeFileSync } from "node:fs";
import { test } from "node:test";
import { startServer } from "../../dev/server/start-server.ts";
import { computer } from "../../dev/server/testing/computer.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import type { Writing } from "../client/index.ts";
import { aTypist, aWriter, type Given } from "./testing/a-writer.ts";
import { STYLE_TEMPLATE } from "./writing-files.ts";

const DRAFT = "teh 3 reports";

/** The maker's server, and what was sent to it: each call with its body. */
async function makersServer(t: { after(run: () => unknown): void }) {
  // Holds the requests in the order of their arrival, so `at(-1)` is the latest and a growing
  // length means that something was sent.
  const asked: { call: string; body: Buffer }[] = [];
  const server = await startServer({
    folder: tempFolder(t),
    log: ({ method, path, body }) => void asked.push({ call: `${method} ${path}`, body }),
  });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  return {
    ...server,
    api,
    // Bodies are parsed only for the call that is asked for, so requests without a JSON body can
    // stand in the list.
    of: (call: string) =>
      asked.filter((one) => one.call === call).map(({ body }) => JSON.parse(body.toString())),
  };
}

test("in a release only the server rewrites, and without a session the text stays as it is", async (t) => {
  const { api, of } = await makersServer(t);
  // Neither program exists, so a rewritten text can't have come from an engine of this computer.
  const given: Given = { release: true, model: ["/nowhere/pi"], hosts: { codex: ["/nowhere/codex"] } };
  const writer = aTypist(t, given);
  writeFileSync(writer.file("writing.json"), '{"engine":"local"}');
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | model`);
  assert.deepEqual(writer.seen, [
    "♪ start",
    "work: Rewriting… (32000)",
    "♪ fail",
    "fail: Couldn't reach the service (3500)",
  ]);
  // The key is read only on the way to an engine, so zero reads show that the chosen "local" was
  // never tried.
  assert.equal(writer.keyReads(), 0);

  // The same object is changed, and the writer that exists already finds the server at its next
  // rewrite.
  given.api = api;
  writer.seen.length = 0;
  assert.equal(await writer.rewriteOf(DRAFT), "The 3 reports. | replaced | server");
  assert.equal(
    writer.seen[1],
    "work: Rewriting… Your draft and style are sent to Kavo. Change this under Writing (32000)",
  );
  writeFileSync(writer.file("writing-style.md"), "Short.");
  // With the rewrite before them these make four, yet the notice was shown once and the style was
  // uploaded once.
  for (const draft of ["i am here", "are you", "he is there"]) await writer.rewriteOf(draft);
  assert.equal(writer.seen.filter((line) => line.includes("sent to Kavo")).length, 1);
  assert.deepEqual(
    of("PUT /v1/me/writing").map((body) => [Object.keys(body), body.style]),
    [[["style"], "Short."]],
  );
  // The draft travels without style or instruction: those reach the account through the separate
  // PUT.
  assert.deepEqual(of("POST /v1/rewrite")[0], { text: DRAFT, client: "desktop", app: "com.example.mail" });
  assert.equal(writer.keyReads(), 0);
});

test("each person at a computer is told once where their drafts go", async (t) => {
  const { api } = await makersServer(t);
  // An earlier version kept only that the notice was shown, not to whom.
  const writer = aTypist(t, { api, server: { noticedServer: true as never } });
  const told: string[] = [];
  // The last two turns come back to people who were told before. They stay silent only if the
  // record remembers more than the latest person.
  for (const account of ["sarah", "sarah", "omar", "sarah", "omar"]) {
    writer.record.set("account", account);
    writer.seen.length = 0;
    await writer.rewriteOf(DRAFT);
    if (writer.seen.some((line) => line.includes("sent to Kavo"))) told.push(account);
  }
  assert.deepEqual(told, ["sarah", "omar"]);
});

test("a person who has signed out reads that a sign-in is needed", async (t) => {
  const writer = aTypist(t, { release: true, server: { signedOut: true } });
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | signed_out`);
  writer.clipboard.text = DRAFT;
  await writer.rewriteClipboard();
  const told = "fail: Sign in to Kavo to rewrite your text (3500)";
  // The two last lines are the same, one from the typed draft and one from the clipboard: the
  // second shows no "work" line before it fails. The copied draft stays where it was.
  assert.deepEqual([writer.seen.at(-1), writer.seen.at(-2), writer.clipboard.text], [told, told, DRAFT]);
});

test("only the engine of this computer keeps a draft from the server, and only in a copy that isn't packaged", async (t) => {
  const { api } = await makersServer(t);
  const cases: [engine: string, packaged: boolean, by: string][] = [
    ["local", false, "local"],
    ["local", true, "server"],
    ["codex", false, "server"],
  ];
  for (const [engine, packaged, by] of cases) {
    // `packaged` is read when the writer is made, so each case needs a writer of its own.
    const writer = aTypist(t, { api, packaged });
    writeFileSync(writer.file("writing.json"), JSON.stringify({ engine }));
    assert.equal(await writer.rewriteOf(DRAFT), `The 3 reports. | replaced | ${by}`);
  }
});

test("each answer of the server ends in words that a person understands", async (t) => {
  const { api, control } = await makersServer(t);
  const writer = aTypist(t, { api });
  const route = "POST /v1/rewrite";
  // The status 429 with another code and the code "rate_limited" with another status both end as
  // "timeout".
  const cases: [trouble: { status: number; code: string }, why: string][] = [
    [{ status: 429, code: "slow_down" }, "timeout"],
    [{ status: 400, code: "rate_limited" }, "timeout"],
    [{ status: 500, code: "internal" }, "model"],
  ];
  for (const [trouble, why] of cases) {
    const end = control.trouble(route, trouble);
    assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | ${why}`);
    // Ends this trouble before the next case sets its own on the same route.
    end();
  }
  const given: Given = {};
  const other = aTypist(t, given);
  // A reply can arrive well and still hold no rewrite. "limit" is turned into "timeout", a reason
  // that nobody knows falls back to "model", and an empty text counts as rejected, although the
  // server called it ok.
  for (const [answer, why] of [
    [{ ok: false, why: "limit" }, "failed | timeout"],
    [{ ok: false, why: "rejected" }, "rejected | rejected | server"],
    [{ ok: false, why: "tired" }, "failed | model"],
    [{ ok: true, text: "" }, "rejected | rejected | server"],
  ] as const) {
    // These two calls are all that a rewrite needs of the server here: the upload of the writing
    // files, then the rewrite itself.
    given.api = { rewrite: async () => answer, putWriting: async () => ({}) } as never;
    assert.equal(await other.rewriteOf(DRAFT), `${DRAFT} | ${why}`);
  }
});

test("a new computer takes the account's style over once, and never in place of the person's own", async (t) => {
  const { api, of, control } = await makersServer(t);
  const first = aWriter(t, { api });
  assert.equal(await first.syncWriting(), false, "there is nothing to send yet");
  writeFileSync(first.file("writing-style.md"), "Short.");
  assert.equal(await first.syncWriting(), true);
  assert.equal(await first.syncWriting(), false);
  // Only the file's time changes, not its text, so a sync that went by the time alone would send
  // the style again.
  utimesSync(first.file("writing-style.md"), 1, 1);
  assert.equal(await first.syncWriting(), false, "it says what it said");

  const second = aTypist(t, { api });
  assert.equal(second.read("writing-style.md"), STYLE_TEMPLATE);
  // Its first rewrite comes before its account has been read.
  await second.rewriteOf(DRAFT);
  // The rewrite tried to sync first, while this computer held nothing but the template. Had the
  // template been sent, the account's style would be gone.
  assert.equal(((await api.getWriting()) as Writing).style, "Short.");
  assert.equal(await second.adoptStyle(), true);
  assert.equal(second.read("writing-style.md"), "Short.");
  // Even with no file left, the style isn't fetched a second time: the record remembers that it
  // was taken over.
  rmSync(second.file("writing-style.md"));
  assert.equal(await second.adoptStyle(), false, "once");

  const third = aWriter(t, { api });
  // The slow answer leaves time to write a style while the adoption is under way. The person's
  // file has to win, so it must be looked at after the answer as well.
  control.trouble("GET /v1/me/writing", { delayMs: 300, times: 1 });
  const adopting = third.adoptStyle();
  writeFileSync(third.file("writing-style.md"), "My own.");
  assert.equal(await adopting, false);
  assert.equal(third.read("writing-style.md"), "My own.");

  const sent = of("PUT /v1/me/writing").length;
  control.trouble("PUT /v1/me/writing", { status: 500, times: 9 });
  // A failed upload gives false and a line in the log. It doesn't throw, so callers needn't catch
  // it.
  assert.equal(await third.syncWriting(), false);
  assert.ok(of("PUT /v1/me/writing").length > sent);
  assert.equal(third.records.at(-1)?.ev, "server.writing-sync-failed");
});

test("the account keeps what was changed last, whichever computer and whichever person starts next", async (t) => {
  const { api, of } = await makersServer(t);
  const server = () => api.getWriting() as Promise<Writing>;
  const write = ({ file }: ReturnType<typeof aWriter>, name: string, text: string) =>
    writeFileSync(file(`writing-${name}.md`), text);
  const home = tempFolder(t);
  const kept = { account: "sarah" };
  const first = aWriter(t, { home, api, server: kept });
  write(first, "instruction", "Be brief.");
  write(first, "style", "Short.");
  await first.syncWriting();

  // Another computer of the same person: the account is the same, but the files and the rest of
  // the record are new.
  const second = aTypist(t, { api, server: kept });
  await second.rewriteOf(DRAFT);
  assert.equal((await server()).instruction, "Be brief.", "the default of a fresh computer stays there");
  await second.adoptStyle();
  write(second, "style", "Long.");
  await second.syncWriting();
  // The first computer starts again with its old folder and record. Its file still says "Short.",
  // which it had sent before, so it has nothing new to send and "Long." stays.
  const again = aWriter(t, { home, api, server: first.record.get() });
  await again.syncWriting();
  assert.equal((await server()).style, "Long.", "the first one starts again with its older style");
  // A reset counts as a change of the person's own, so here the default text is uploaded, unlike
  // the untouched default of the second computer.
  again.press("Reset");
  await again.syncWriting();
  assert.match(String((await server()).instruction), /^Rewrite the draft/, "the person's own was taken back");

  const sent = of("PUT /v1/me/writing").length;
  write(again, "style", "Longer, and not yet sent.");
  // Takes over folder and record, and only the account's name differs. The unsent style in the
  // folder belongs to the person before.
  const other = aWriter(t, { home, api, server: { ...again.record.get(), account: "omar" } });
  await other.syncWriting();
  assert.equal(of("PUT /v1/me/writing").length, sent, "another person signs in beside the first one's files");
  // Both names use the same session in this test, so the account answers with the "Long." that was
  // stored above.
  assert.equal(await other.adoptStyle(), true);
  assert.equal(other.read("writing-style.md"), "Long.", "and has a style in the account");
  // The unsent text is moved to a file of its own before the account's style takes its place, so
  // nothing that was written is lost.
  assert.equal(other.read("writing-style (edited).md"), "Longer, and not yet sent.");
  write(other, "style", "Mine.");
  await other.syncWriting();
  assert.deepEqual(of("PUT /v1/me/writing").at(-1), { style: "Mine." });
});

test("a style that one person wrote never goes to the next person's account", async (t) => {
  const { api, of } = await makersServer(t);
  const home = tempFolder(t);
  const omar = aWriter(t, { home, api, server: { account: "omar" } });
  await omar.syncWriting();
  // Written after the last sync, so it is still unsent when the next person opens the same folder.
  writeFileSync(omar.file("writing-style.md"), "Omar's own.");
  const sarah = aWriter(t, { home, api, server: { ...omar.record.get(), account: "sarah" } });
  await sarah.syncWriting();
  assert.deepEqual(of("PUT /v1/me/writing"), []);
});

test("a rewrite doesn't wait for a style whose upload hangs", async (t) => {
  const { api, control } = await makersServer(t);
  const writer = aTypist(t, { api });
  writeFileSync(writer.file("writing-style.md"), "Short.");
  // The upload takes 8 seconds, but a rewrite waits for two at most. Two rewrites therefore wait
  // about 4 seconds, which leaves room below the limit of 7.
  control.trouble("PUT /v1/me/writing", { delayMs: 8000, times: 1 });
  const began = Date.now();
  for (let i = 0; i < 2; i++) assert.match(await writer.rewriteOf(DRAFT), /replaced/);
  assert.ok(Date.now() - began < 7000);
});

test("Windows without the companion rewrites what was copied, and says so in the interface's language", async (t) => {
  const { api } = await makersServer(t);
  const given: Given = { system: "win32", lang: "ar" };
  const writer = aWriter(t, given);
  // Gives back the clipboard first and then the messages of this press alone, since `seen` is
  // emptied before it.
  const press = async (text: string) => {
    writer.clipboard.text = text;
    writer.seen.length = 0;
    await writer.rewriteClipboard();
    return [writer.clipboard.text, ...writer.seen];
  };
  // Without a server the copied text stays, and the failure comes with no "work" line before it.
  assert.deepEqual(await press(DRAFT), [
    DRAFT,
    "fail: تعذّر الاتصال بخادم «كافو». يُرجى المحاولة بعد قليل (3500)",
  ]);
  given.api = api;
  assert.deepEqual(await press(DRAFT), [
    "The 3 reports.",
    "work: جارٍ إعادة الصياغة… تُرسَل مسودتك وأسلوبك إلى خادم «كافو». يمكنك تغيير ذلك من قائمة «الكتابة» (32000)",
    "done: تمت إعادة الصياغة. النص في الحافظة؛ الصقه (3500)",
  ]);
  const work = "work: جارٍ إعادة الصياغة… (32000)";
  // Each of these leaves the clipboard as it was. The "work" line comes first even for an empty or
  // overlong text, now without the notice, which was shown above.
  for (const [text, said] of [
    ["", "fail: يُرجى نسخ نص أولًا (3500)"],
    ["a".repeat(6001), "fail: النص طويل جدًا. يُرجى نسخ جزء منه (3500)"],
    ["The 3 reports.", "done: النص مناسب بالفعل (1800)"],
  ] as const)
    assert.deepEqual(await press(text), [text, work, said]);
  const { rewrite } = api;
  given.api = {
    ...api,
    // Copies something else while the rewrite is on its way. The answer must not replace it,
    // because the person would lose what they had just copied.
    rewrite(draft: Parameters<typeof rewrite>[0]) {
      writer.clipboard.text = "+966 50 000 0000";
      return rewrite(draft);
    },
  } as typeof api;
  assert.deepEqual(await press(DRAFT), [
    "+966 50 000 0000",
    work,
    "fail: نُسخ نص آخر في هذه الأثناء، وبقي في الحافظة (3500)",
  ]);
});
