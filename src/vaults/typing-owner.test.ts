import assert from "node:assert/strict";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { test } from "node:test";
import { minutes } from "../base/testing/moved-clock.ts";
import { choices } from "./testing/choices.ts";
import { owner } from "./testing/owner.ts";

const VAULTS = ["Orrin Work Vault", "Personal Vault"];
const FOLDERS = [".", "Meetings", "Topics", "People"];
const WORDS = ["budget", "hiring", "visa"];

const idIn = (text: string) => /^id: "?([^"\n]+)/m.exec(text)?.[1];

test("after sixty days of typing everywhere in a vault each sentence stands where it was typed", async (t) => {
  const { store, root, filesIn, record, settled, clock, trashed } = owner(t);
  const { below, one } = choices(1);
  /** Each sentence with its page, or the meeting in whose note it stands. */
  const typed = new Map<string, { page?: string; note?: string | undefined }>();
  const deleted = new Map<string, string>();
  const files = (folder: string) =>
    VAULTS.flatMap((vault) =>
      filesIn(vault, folder)
        .filter((name) => name.endsWith(".md"))
        .map((name) => join(root, vault, folder, name)),
    );

  function type(): void {
    const file = one(files(one(FOLDERS)!));
    if (!file) return;
    const lines = readFileSync(file, "utf8").split("\n");
    const sentence = `Sentence ${typed.size + 1}, as I wrote it.`;
    const top = lines[0] === "---" ? lines.indexOf("---", 1) + 1 : 0;
    const place = top + below(lines.length - top + 1);
    const line = lines[place];
    if (top > 0 && below(5) === 0) lines.splice(top - 1, 0, `note ${typed.size}: ${sentence}`);
    else if (line && !line.startsWith("<!--") && below(3) === 0) lines[place] = `${line} ${sentence}`;
    else lines.splice(place, 0, below(2) ? sentence : `- [ ] ${sentence}`);
    const isNote = basename(dirname(file)) === "Meetings";
    typed.set(sentence, isNote ? { note: idIn(lines.join("\n")) } : { page: file });
    writeFileSync(file, lines.join("\n"));
  }

  for (let day = 0; day < 60; day++) {
    await clock.advance(minutes(24 * 60));
    const { id: newest } = await record();
    await settled();
    for (let hand = 0; hand < 4; hand++) {
      type();
      type();
      const id = hand === 0 ? newest : one(store.list().map((row) => row.id));
      if (!id) continue;
      const meeting = store.load(id);
      const what = below(7);
      if (what < 2) store.rename(id, `Plan ${below(50)}`);
      if (what === 2) store.file(id, one(["personal", "orrin"])!);
      if (what === 3) store.setTodo(id, 0, below(2) === 0);
      if (what === 4) {
        const [task, topic] = [`Task ${day}.${hand} of ${id}`, one(WORDS)!];
        meeting.summary = { ...meeting.summary!, tags: [topic], actionItems: [{ task }] };
        store.persist(meeting);
      }
      if (what === 5 && below(2)) {
        deleted.set(id, meeting.summary!.actionItems[0]!.task);
        await store.remove(id, async (folder) => rmSync(folder, { recursive: true }));
      }
      if (below(2)) await settled();
    }
  }
  await clock.advance(minutes(2));
  await settled();

  const texts = new Map(FOLDERS.flatMap(files).map((file) => [file, readFileSync(file, "utf8")]));
  const notes = new Map([...texts.values()].map((text) => [idIn(text), text]));
  for (const [sentence, { page, note }] of typed) {
    const text = page ? texts.get(page) : (notes.get(note) ?? trashed.find((one) => one.includes(sentence)));
    assert.equal(text?.split(sentence).length, 2, `${sentence} ${page ?? note}`);
  }
  assert.ok(deleted.size > 5 && store.list().length > 20);
  for (const [id, task] of deleted) {
    assert.equal(notes.has(id), false, id);
    if (task.endsWith(id))
      for (const [file, text] of texts)
        for (const line of text.split("\n"))
          assert.ok(!line.includes(task) || line.includes("as I wrote it"), `${file}: ${line}`);
  }
});
