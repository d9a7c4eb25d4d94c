import assert from "node:assert/strict";
import { readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import type { Me, Organisation } from "../client/index.ts";
import { contextsFrom, organisationsOf, writeContexts } from "./work-contexts.ts";

const member = (org: Partial<Organisation>): Organisation => ({
  id: "1",
  slug: "acme",
  name: "Acme",
  kind: "company",
  ...org,
});
const me = (...organisations: Organisation[]): Me => ({ user: { id: "u", kind: "account" }, organisations });

test("where an organisation's minutes may be written", () => {
  const cases: [org: Partial<Organisation>, cloud: string][] = [
    [{ cloudPolicy: "no", consent: true }, "no"],
    [{ kind: "personal", cloudPolicy: "no", consent: true }, "yes"],
    [{ kind: "personal", cloudPolicy: "ask", consent: true }, "yes"],
    [{ cloudPolicy: "ask", consent: false }, "no"],
    [{ cloudPolicy: "ask", consent: null }, "ask"],
  ];
  for (const [org, cloud] of cases)
    assert.equal(contextsFrom(me(member(org))).orgs.acme?.cloudSummary, cloud, JSON.stringify(org));
});

test("organisations keep the account's order, also those whose short key is a number", () => {
  const account = me(...["acme", "2024", "7", "-x"].map((slug) => member({ slug, name: slug })));
  assert.deepEqual(
    organisationsOf(account, "en").map(({ name }) => name),
    ["acme", "2024", "7"],
  );
});

test("only what fits gets from the account into the file, which is written when it changes", (t) => {
  const DIR = tempFolder(t);
  const account = me(
    ...["Acme", "-acme", "a".repeat(41), "../acme", ""].map((slug) => member({ slug })),
    member({ slug: "a-1", name: "", detect: { emails: ["sara@acme.example"] } }),
  );
  writeContexts({ DIR, standIn: true }, account);
  const file = join(DIR, "contexts.json");
  const { orgs } = JSON.parse(readFileSync(file, "utf8"));
  assert.deepEqual(Object.keys(orgs), ["a-1"]);
  assert.deepEqual([orgs["a-1"].name, orgs["a-1"].emails], ["a-1", ["sara@acme.example"]]);
  const written = statSync(file).ino;
  writeContexts({ DIR, standIn: true }, account);
  writeContexts({ DIR }, me());
  assert.equal(statSync(file).ino, written);
});
