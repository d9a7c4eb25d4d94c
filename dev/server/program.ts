// The maker's server as a program: node --import tsx dev/server/program.ts --folder FOLDER [--port PORT]. It prints a
// line for each request.
import { parseArgs } from "node:util";
import { startServer } from "./start-server.ts";

const { folder, port } = parseArgs({
  options: { folder: { type: "string" }, port: { type: "string", default: "8787" } },
}).values;
if (!folder) {
  console.error("Where should the server keep its data? --folder is missing.");
  process.exit(2);
}

const server = await startServer({
  folder,
  port: Number(port),
  log: ({ method, path, status, body }) => console.log(`${method} ${path} ${status} ${body.length}`),
});
console.log(`The maker's server answers at ${server.url}`);
for (const signal of ["SIGINT", "SIGTERM"] as const)
  process.once(signal, async () => {
    await server.stop();
    process.exit(0);
  });
