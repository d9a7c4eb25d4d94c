// A run of the application in a process of its own, for tests that kill it: `run-program.ts HOME SERVER`. It starts at
// once, carries out the orders on its standard input, a JSON list of a name and arguments on each line, and answers
// each with a line.
import { rmSync } from "node:fs";
import { createInterface } from "node:readline";
import { until } from "../../base/testing/until.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { unsortedContext } from "../../record/index.ts";
import { aRun } from "./a-run.ts";

const [home, url] = process.argv.slice(2) as [string, string];
const { account, store, told, start } = aRun({ after() {} }, { url }, { home });

const orders = {
  signIn: () => account.signIn("apple"),
  signOut: account.signOut,
  /** Begins a meeting of an organisation, or of none, and records so many pieces. Answers the meeting's id. */
  record(pieces: number, { org, isOver = false }: { org?: string; isOver?: boolean } = {}): string {
    const context = org ? ({ ...unsortedContext(), org, state: "filed", resolvedBy: "user" } as const) : null;
    const { id } = store.start({ lang: "en", context });
    for (let i = 0; i < pieces; i++) {
      store.segment(i, sound(1), i, isOver && i === pieces - 1, i + 1);
      store.tick(i + 1);
    }
    return id;
  },
  rename: (id: string, title: string): void => void store.rename(id, title),
  file: (id: string, org: string): void => void store.file(id, org, org),
  tick: (id: string, index: number, done: boolean): void => void store.setTodo(id, index, done),
  remove: (id: string) => store.remove(id, async (path) => rmSync(path, { recursive: true })),
  regen: (id: string) => store.regen(id),
  /** The whole recording of a meeting lies ready. */
  recorded: account.recordingReady,
  /** Makes tasks, whether or not the server can be reached. */
  tasks(...texts: string[]): void {
    for (const text of texts) account.client()!.ontime.add({ text });
  },
  /** Sends what is owed, until nothing is. */
  async sendTasks(): Promise<void> {
    while (!(await account.client()!.ontime.flush()));
  },
  /** Looks for meetings whenever the account's event stream opens or tells of one. */
  follow(): void {
    const { events, bridge } = account.client()!;
    const pull = () => void bridge.pull().catch(() => {});
    events.watchUser({ onOpen: pull, onChanged: pull });
  },
};
export type Orders = typeof orders;

start();
await until(() => told.some((event) => event.startsWith("open ")), "the first view");
console.log("null");
for await (const line of createInterface({ input: process.stdin })) {
  const [name, ...args] = JSON.parse(line) as [keyof Orders, ...never[]];
  const answer = await (orders[name] as (...args: never[]) => unknown)(...args);
  console.log(JSON.stringify(answer ?? null));
}
