import assert from "node:assert/strict";
import { test } from "node:test";
import type { Meetings } from "../../meetings/index.ts";
import { unsortedContext } from "../../record/index.ts";
import { aMeeting, aSummary } from "../../record/testing/a-meeting.ts";
import { weaveIn } from "../answers/summary.ts";
import { createTopicGraph, knownTopics } from "./topic-graph.ts";

test("a graph that comes without whole minutes is kept with the minutes that are there", async () => {
  let answer = weaveIn({ graph: { topics: ["fees"] }, people: { "Abdul-Rahman": "Abdulrahman" } });
  const failures: string[] = [];
  const { weaveOne } = createTopicGraph({
    store: { vault: {} } as Meetings,
    api: { weaveMeeting: async () => answer },
    log: (event) => failures.push(event),
    rules: { staysHere: () => undefined, serverId: () => "s1" },
  });
  const record = aMeeting({
    summary: aSummary({ attendees: ["Abdul-Rahman", "Sara"], tags: ["money"] }),
  });
  assert.equal(await weaveOne(record), true);
  const { tags, tagsBefore, attendees } = record.summary!;
  assert.deepEqual(
    { tags, tagsBefore, attendees },
    { tags: ["fees"], tagsBefore: ["money"], attendees: ["Abdulrahman", "Sara"] },
  );

  answer = weaveIn({ graph: {} });
  assert.deepEqual([await weaveOne(record), failures], [true, []]);
  assert.deepEqual(record.summary!.tags, ["fees"]);
});

test("only a meeting of an organisation takes that one's topics along", () => {
  const store = { vault: { knownTopics: () => ["budget", "x".repeat(60), ""] } } as unknown as Meetings;
  const filed = (org: string) => aMeeting({ context: { ...unsortedContext(), org, state: "filed" } });
  assert.deepEqual(knownTopics(store, filed("personal")), ["budget", "x".repeat(50)]);
  for (const meeting of [aMeeting(), aMeeting({ context: unsortedContext() }), filed("acme")])
    assert.deepEqual(knownTopics(store, meeting), []);
});
