// The maker's server as a program: node --import tsx dev/server/program.ts --folder FOLDER [--port PORT]
// [--speech ADDRESS] [--bodies]. It prints a line for each request, and with --bodies what the request held.
import { parseArgs } from "node:util";
import { startServer } from "./start-server.ts";

const OPENING_BRACE = 0x7b;

const { folder, port, speech, bodies } = parseArgs({
  options: {
    folder: { type: "string" },
    port: { type: "string", default: "8787" },
    /** The address of a speech server that runs. */
    speech: { type: "string" },
    bodies: { type: "boolean", default: false },
  },
}).values;
if (!folder) {
  console.error("Where should the server keep its data? --folder is missing.");
  process.exit(2);
}

const server = await startServer({
  folder,
  port: Number(port),
  ...(speech && { speech }),
  log({ method, path, status, body }) {
    console.log(`${method} ${path} ${status || "cut"} ${body.length}`);
    // Sound says nothing here, and tokens must not.
    if (bodies && body.at(0) === OPENING_BRACE && !path.startsWith("/v1/auth/")) console.log(body.toString());
  },
});
console.log(`The maker's server answers at ${server.url}`);
for (const signal of ["SIGINT", "SIGTERM"] as const)
  process.once(signal, async () => {
    await server.stop();
    process.exit(0);
  });
