import assert from "node:assert/strict";
import { copyFileSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { test } from "node:test";
import { minutes } from "../base/testing/moved-clock.ts";
import { choices } from "./testing/choices.ts";
import { owner } from "./testing/owner.ts";
import { wholeVault } from "./testing/whole-vault.ts";

const VAULTS = ["Orrin Work Vault", "Personal Vault"];

test("a month of meetings in a vault that its owner kept for years costs none of the owner's sentences", async (t) => {
  for (const seed of [2, 3]) {
    const made = owner(t);
    const { store, root, filesIn, record, settled, clock, trashed } = made;
    const { below, one } = choices(seed);
    /** How often the owner has written each sentence, their own copies included. */
    const sentences = new Map<string, number>();
    const say = () => {
      const sentence = `Sentence ${sentences.size + 1}, as I wrote it.`;
      sentences.set(sentence, 1);
      return sentence;
    };
    const copied = (text: string) => {
      for (const [sentence, times] of sentences)
        if (text.includes(sentence)) sentences.set(sentence, times + 1);
    };
    let names = 0;
    const add = (file: string) =>
      writeFileSync(file, `${readFileSync(file, "utf8").trimEnd()}\n\n${say()}\n`);

    for (const vault of VAULTS)
      for (const page of ["Home.md", "Actions.md", "People/Sara.md", "People/Huda.md", "Meetings/Ideas.md"]) {
        mkdirSync(dirname(join(root, vault, page)), { recursive: true });
        writeFileSync(join(root, vault, page), `---\ntype: "meeting"\nid: "7"\n---\n${say()}\n`);
      }
    const files = (folder: string) =>
      VAULTS.flatMap((vault) => filesIn(vault, folder).map((name) => join(root, vault, folder, name)));

    const byHand = [
      (note: string) => add(note),
      (note: string) => add(note),
      (note: string) => renameSync(note, join(dirname(note), `My ${++names} ${basename(note)}`)),
      (note: string) => {
        const copy = join(dirname(note), `Copy ${++names} of ${basename(note)}`);
        copyFileSync(note, copy);
        if (below(2)) rmSync(note);
        else copied(readFileSync(copy, "utf8"));
        add(copy);
      },
      () => add(one([...files("People"), ...files("Topics")])!),
      () => {
        const page = one([...files("People"), ...files("Topics")])!;
        const [name, next] = [basename(page, ".md"), `${basename(page, ".md")} ${++names}`];
        renameSync(page, join(dirname(page), `${next}.md`));
        for (const note of files("Meetings")) {
          const text = readFileSync(note, "utf8");
          writeFileSync(
            note,
            text.replaceAll(`/${name}]]`, `/${next}]]`).replaceAll(`[[${name}]]`, `[[${next}]]`),
          );
        }
      },
    ];
    for (let day = 0; day < 30; day++) {
      await clock.advance(minutes(24 * 60));
      const isWriter = below(3) === 0;
      await record(({ vaultNote }) => {
        if (isWriter) add(join(root, vaultNote!.vault, "Meetings", vaultNote!.file));
      });
      const ids = () => store.list().map(({ id }) => id);
      for (let hand = 0; hand < 3; hand++) {
        one(byHand)!(one(files("Meetings"))!);
        const id = one(ids());
        const what = below(6);
        if (id && what < 2) store.rename(id, `Budget ${below(5)}`);
        if (id && what === 2) store.file(id, one(["personal", "orrin"])!);
        if (id && what === 3) await store.remove(id, async (folder) => rmSync(folder, { recursive: true }));
        if (below(2)) await settled();
      }
    }
    await settled();
    const left = [...VAULTS.map((vault) => wholeVault(join(root, vault))), ...trashed].join("\n");
    for (const [sentence, times] of sentences)
      assert.equal(left.split(sentence).length - 1, times, `${sentence} (${seed})`);
    assert.ok(trashed.length > 0);
  }
});
