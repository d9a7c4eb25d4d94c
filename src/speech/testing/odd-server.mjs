#!/usr/bin/env node
// Takes the speech server's place where a test needs one that misbehaves. Its model file is its part to play,
// read anew for each request.
import { readFileSync } from "node:fs";
import { createServer } from "node:http";

const argument = (name) => process.argv[process.argv.indexOf(name) + 1];
const part = () => JSON.parse(readFileSync(argument("-m"), "utf8"));

if ("exit" in part()) process.exit(part().exit);

createServer(async (request, response) => {
  const { silent, dies, hangs, says } = part();
  if (request.method === "GET") {
    if (!silent) response.end();
    return;
  }
  const form = await new Response(request, { headers: request.headers }).formData();
  if (form.get("vad") === "false") return response.end("{}"); // the first call, which only warms it up
  if (dies) process.exit(1);
  if (!hangs) response.end(JSON.stringify(says[form.get("language")] ?? says.auto));
}).listen(Number(argument("--port")), "127.0.0.1");
