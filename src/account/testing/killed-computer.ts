import { spawn } from "node:child_process";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import type { TestContext } from "node:test";
import { fileURLToPath } from "node:url";
import { type Company, startServer } from "../../../dev/server/start-server.ts";
import type { Person, StoredMeeting } from "../../../dev/server/store.ts";
import { readJson } from "../../base/read-json.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { Orders } from "./run-program.ts";

const program = fileURLToPath(new URL("run-program.ts", import.meta.url));

/** A computer whose application is killed and started again, and the maker's server, which goes on. */
export async function killedComputer(t: TestContext, companies: Company[] = []) {
  const [home, folder] = [tempFolder(t), tempFolder(t)];
  const requests: { route: string; status: number; body: Buffer }[] = [];
  const server = await startServer({
    folder,
    companies,
    log: ({ method, path, ...request }) =>
      requests.push({ route: `${method} ${path.replace(/[0-9a-f-]{36}/g, ":id")}`, ...request }),
  });
  t.after(server.stop);

  return {
    ...server,
    home,
    requests,
    /** What the server keeps. */
    kept: () =>
      readdirSync(join(folder, "meetings")).map(
        (name) => readJson(join(folder, "meetings", name)) as StoredMeeting,
      ),
    people: () => (readJson(join(folder, "accounts.json")) as { people: Person[] }).people,
    /** What the computer keeps. */
    ids: () => readdirSync(join(home, "meetings")).filter((name) => !name.startsWith(".")),
    meetings: () =>
      readdirSync(join(home, "meetings")).flatMap(
        (id) => readJson(join(home, "meetings", id, "meeting.json")) ?? [],
      ) as MeetingRecord[],
    folderOf: (id: string) => join(home, "meetings", id),
    async start() {
      const child = spawn(process.execPath, ["--import", "tsx", program, home, server.url], {
        stdio: ["pipe", "pipe", "inherit"],
      });
      const ended = new Promise((done) => child.on("exit", done));
      const kill = () => {
        child.kill("SIGKILL");
        return ended;
      };
      t.after(kill);
      const answers = createInterface({ input: child.stdout })[Symbol.asyncIterator]();
      const answer = async () => JSON.parse((await answers.next()).value);
      await answer();
      return {
        kill,
        ask<Name extends keyof Orders>(
          name: Name,
          ...args: Parameters<Orders[Name]>
        ): Promise<Awaited<ReturnType<Orders[Name]>>> {
          child.stdin.write(`${JSON.stringify([name, ...args])}\n`);
          return answer();
        },
      };
    },
  };
}

/** What was said in a meeting, as the server has it. */
export const textsOf = ({ held }: StoredMeeting) =>
  Object.values(held.pieces).flatMap(({ lines }) => lines.map(({ text }) => text));
