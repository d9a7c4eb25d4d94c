// A host with one package of as many bytes as its argument says, and the manifest of it.
import { createHash, randomBytes } from "node:crypto";
import { createServer } from "node:http";

const size = Number(process.argv[2]);
const part = randomBytes(1024 * 1024);
const hash = createHash("sha256");
for (let sent = 0; sent < size; sent += part.length) hash.update(part);
const sha256 = hash.digest("hex");

const server = createServer(async (request, response) => {
  if (request.url.endsWith(".json")) {
    const url = "https://api.quorvane.example/download/app.dmg";
    const platforms = { "mac-arm64": { url, sha256, size } };
    response.end(JSON.stringify({ schema: 1, version: "2.0.0", platforms }));
    return;
  }
  response.writeHead(200, { "content-length": size });
  for (let sent = 0; sent < size; sent += part.length)
    if (!response.write(part)) await new Promise((drained) => response.once("drain", drained));
  response.end();
});
server.listen(0, "127.0.0.1", () => console.log(JSON.stringify({ port: server.address().port, sha256 })));
