import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { draftIn, tidied } from "./plain-rules.ts";

type ChatRequest = { model: string; max_tokens: number; messages: { role: string; content: string }[] };

type ChatTrouble = { status?: number; body?: unknown; delayMs?: number };

/** Stands in for the chat-completions service, with answers by plain rules. */
export async function startChatService() {
  const asked: { headers: IncomingHttpHeaders; body: ChatRequest }[] = [];
  let trouble: ChatTrouble = {};
  const server = createServer(async (request, response) => {
    const body = JSON.parse(await text(request)) as ChatRequest;
    asked.push({ headers: request.headers, body });
    const { status = 200, delayMs = 0, ...own } = trouble;
    const content = tidied(draftIn(body.messages.at(-1)?.content ?? "") ?? "");
    await new Promise((done) => setTimeout(done, delayMs).unref());
    response.writeHead(request.url === "/chat/completions" ? status : 404, {
      "content-type": "application/json",
    });
    response.end(JSON.stringify("body" in own ? own.body : { choices: [{ message: { content } }] }));
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  // It never keeps the application from ending.
  server.unref();
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    misbehave(how: ChatTrouble): void {
      trouble = how;
    },
    stop(): void {
      server.close();
      server.closeAllConnections();
    },
  };
}
