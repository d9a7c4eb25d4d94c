import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { type CalendarEvent, unsortedContext } from "../record/index.ts";
import { readChromeProfiles } from "./chrome-profiles.ts";
import { hitsOf } from "./context-text.ts";
import { contextsIn, loadContexts } from "./contexts.ts";
import { type ContextInput, classify, resolve } from "./resolve.ts";

const contexts = contextsIn({
  orgs: {
    orrin: {
      name: "Orrin",
      emails: ["Me@Orrin.example"],
      domains: ["orrin.example"],
      chromeProfileEmails: ["me@orrin.example"],
      defaultApps: ["com.team.Chat"],
    },
    acme: {
      emails: ["me@acme.example"],
      domains: ["acme.example"],
      chromeProfileEmails: ["me@acme.example"],
    },
    "not an id": { domains: ["nowhere.example"] },
    broken: "text",
  },
  projects: [
    { id: "kite", name: "Kite", org: "orrin", keywords: ["kite", "الإطلاق"] },
    { id: "lost", org: "nobody", keywords: ["kite"] },
  ],
});
const callStart = new Date(2026, 10, 3, 9).getTime();
const minute = 60_000;
const event = (fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  title: "Planning",
  start: callStart,
  end: callStart + 30 * minute,
  onlineUrlHost: "x",
  ...fields,
});
const guests = (...hosts: string[]) => hosts.map((host, i) => ({ email: `g${i}@${host}.example` }));
const chrome = (lastActive: string[], lastUsed: string | null = null) => ({
  profiles: new Map([
    ["P1", { dir: "P1", name: "", email: "me@orrin.example" }],
    ["P2", { dir: "P2", name: "", email: "me@acme.example" }],
  ]),
  lastActive,
  lastUsed,
});
const browser = { surface: "browser" };
const found = (input: ContextInput) => {
  const { org, state, orgConfidence, account } = resolve({ callStart, ...input }, contexts);
  return [org, state, Number(orgConfidence.toFixed(3)), account];
};

test("what each sign is worth, alone and together", () => {
  const nothing = [null, "unsorted", 0, null];
  const cases: [string, ContextInput, unknown[]][] = [
    ["nothing is known", {}, nothing],
    [
      "calendar account",
      { calendarEvents: [event({ account: "me@orrin.example" })] },
      ["orrin", "filed", 0.9, "me@orrin.example"],
    ],
    [
      "one active profile",
      { app: browser, chromeProfiles: chrome(["P1"]) },
      ["orrin", "suggested", 0.6, "me@orrin.example"],
    ],
    [
      "last used profile",
      { app: browser, chromeProfiles: chrome(["P1", "P2"], "P2") },
      [null, "unsorted", 0.35, null],
    ],
    ["a profile means nothing to a native call", { chromeProfiles: chrome(["P1"]) }, nothing],
    [
      "application and title",
      { app: { bundle: "COM.team.chat" }, windowTitle: "Kite sync" },
      ["orrin", "filed", 0.76, "me@orrin.example"],
    ],
    ["one word said", { transcript: "about Kite" }, [null, "unsorted", 0.3, null]],
    [
      "many words said",
      { transcript: "kite, kite and الإطلاق" },
      ["orrin", "suggested", 0.5, "me@orrin.example"],
    ],
    [
      "most guests",
      { calendarEvents: [event({ attendees: guests("acme", "acme", "orrin", "else") })] },
      ["acme", "suggested", 0.7, "me@acme.example"],
    ],
    [
      "no majority of guests",
      { calendarEvents: [event({ attendees: guests("acme", "orrin") })] },
      [null, "unsorted", 0.35, null],
    ],
    [
      "two strong signs that disagree",
      { app: { ...browser, bundle: "com.team.chat" }, chromeProfiles: chrome(["P2"]) },
      [null, "unsorted", 0.6, null],
    ],
  ];
  for (const [name, input, expected] of cases) assert.deepEqual(found(input), expected, name);
  const states = [
    [0.8, 0.55],
    [0.8, 0.45],
    [0.9, 0.6],
    [0.6, 0.6],
  ].map(([a, b]) =>
    classify(
      new Map([
        ["b", b!],
        ["a", a!],
      ]),
    ),
  );
  assert.deepEqual(states, ["unsorted", "filed", "filed", "unsorted"]);
});

test("a call belongs to the event that its title and time fit best, and to none when two fit alike", () => {
  const picked = (events: CalendarEvent[], windowTitle = "") =>
    resolve({ callStart, windowTitle, calendarEvents: events }, contexts).calendarEvent?.id ?? null;
  const orrin = { account: "me@orrin.example" };
  const acme = { account: "someone@acme.example" };
  const late = { start: callStart - 45 * minute, end: callStart - 15 * minute };
  const cases: [string, (string | null)[]][] = [
    [
      "ended a quarter of an hour ago",
      [picked([event({ id: "a", ...late })]), picked([event({ id: "a", ...late, end: late.end - 1 })])],
    ],
    [
      "declined, all day or without a link",
      [picked([event({ declined: true }), event({ allDay: true }), event({ onlineUrlHost: "" })])],
    ],
    [
      "the title decides",
      [
        picked(
          [
            event({ id: "a", ...orrin }),
            event({ id: "b", title: "Kite launch", start: callStart - minute, ...acme }),
          ],
          "Launch of KITE",
        ),
      ],
    ],
    ["then the nearest start", [picked([event({ id: "a", start: callStart - minute }), event({ id: "b" })])]],
    ["a tie within one organisation", [picked([event({ id: "a", ...orrin }), event({ id: "b", ...orrin })])]],
    ["a tie between two", [picked([event({ id: "a", ...orrin }), event({ id: "b", ...acme })])]],
  ];
  assert.deepEqual(
    cases.map(([, answers]) => answers),
    [["a", null], [null], ["b"], ["b"], ["a"], [null]],
  );
});

test("evidence says where it comes from, without an address, and an earlier profile is kept", () => {
  const kept = [
    { kind: "browser-profile", value: "Orrin", org: "orrin", w: 0.6 },
    { kind: "browser-profile", value: "Gone", org: "gone", w: 0.6 },
    { kind: "app-default", value: "Old", org: "orrin", w: 0.6 },
  ];
  const attendees = [
    { email: "ME@orrin.example" },
    { email: "x", domain: "ACME.example" },
    ...guests("acme"),
  ];
  const context = resolve(
    {
      callStart,
      keepEvidence: kept,
      calendarEvents: [
        event({ ...kept, account: "me@acme.example", calendar: "me@acme.example", attendees }),
      ],
    },
    contexts,
  );
  assert.deepEqual(context.evidence, [
    { kind: "calendar-account", value: "acme", org: "acme", w: 0.9 },
    kept[0],
    { kind: "attendee-domain", value: "acme.example", org: "acme", w: 0.7 },
  ]);
  assert.deepEqual([context.attendeeDomains, context.source?.browserProfile], [["acme.example"], "known"]);
});

test("an organisation that the person has chosen stays, whatever the signs say", () => {
  const prior = {
    ...unsortedContext(),
    org: "other",
    orgName: "Other",
    orgConfidence: 1,
    state: "filed",
    resolvedBy: "user",
  } as const;
  const context = resolve(
    { callStart, prior, windowTitle: "Kite", app: { bundle: "com.team.chat" } },
    contexts,
  );
  const { org, orgName, state, resolvedBy, project, evidence } = context;
  assert.deepEqual(
    [org, orgName, state, resolvedBy, project, evidence.length],
    ["other", "Other", "filed", "user", "kite", 2],
  );
});

test("a keyword counts as a word of its own, in any script", () => {
  const cases: [string, string, number][] = [
    ["budget", "the budget, final", 1],
    ["budget", "budgets", 0],
    ["c++ (new)", "C++ (NEW) c++ (new)", 2],
    ["إطلاق", "موعد إطلاق المنتج والإطلاق", 1],
    ["q1-plan", "the q1-plan", 1],
    [" ", "a b", 0],
  ];
  for (const [keyword, text, hits] of cases) assert.equal(hitsOf(keyword, text.toLowerCase()), hits, keyword);
});

test("a file that is missing, damaged or of another shape counts as empty", (t) => {
  const file = join(tempFolder(t), "file.json");
  const unknown = { orgs: [], projects: [] };
  assert.deepEqual(loadContexts(file), unknown);
  writeFileSync(file, "{,}");
  assert.deepEqual(loadContexts(file), unknown);
  assert.deepEqual(readChromeProfiles(file), { profiles: new Map(), lastActive: [], lastUsed: null });
  writeFileSync(file, JSON.stringify({ orgs: null, projects: {}, rules: [1], later: 2 }));
  assert.deepEqual(loadContexts(file), unknown);
  assert.equal(resolve({ callStart, windowTitle: "x" }, loadContexts(file)).state, "unsorted");
  const profile = {
    info_cache: { P1: { name: "Work", user_name: "Me@X.example" }, P2: 5 },
    last_active_profiles: ["P1", 3],
    last_used: "P1",
  };
  writeFileSync(file, JSON.stringify({ profile }));
  assert.deepEqual(readChromeProfiles(file), {
    profiles: new Map([["P1", { dir: "P1", name: "Work", email: "me@x.example" }]]),
    lastActive: ["P1"],
    lastUsed: "P1",
  });
});
