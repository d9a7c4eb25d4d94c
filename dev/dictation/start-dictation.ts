import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { userInfo } from "node:os";
import { dirname } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as forMs } from "node:timers/promises";
import { bridgeFile } from "../../src/speech/index.ts";

export type Note = { id: string; title: string; content: string; folder_id: string | null };

type Given = {
  /** Where it writes its port and token: never a real home folder, where the real application may run. */
  home: string;
  /** What it hears in a file. */
  hear?: (file: string, lang: string) => string;
  /** How long its model takes to change to another language. */
  changeMs?: number;
};

/**
 * A stand-in for OpenWhispr, the owner's dictation application: it keeps folders and notes, and transcribes in the
 * one language that its model holds.
 */
export async function startDictation({ home, hear = () => "", changeMs = 3000 }: Given) {
  if (home === userInfo().homedir) throw new Error("This is a real home folder.");
  const token = "of-this-run";
  const folders: { id: string; name: string }[] = [];
  const notes: Note[] = [];
  let made = 0;
  const asked: string[] = [];
  let loaded = "";
  /** One piece after the other. */
  let turn: Promise<unknown> = Promise.resolve();

  async function transcribe({ path, language }: Record<string, string>) {
    if (language !== loaded) await forMs(changeMs);
    loaded = language!;
    return { text: hear(path!, loaded) };
  }

  async function answer(request: string, body: Record<string, string>): Promise<unknown> {
    const id = request.startsWith("GET /v1/notes/") && decodeURIComponent(request.slice(14));
    if (id) return notes.find((note) => note.id === id);
    switch (request) {
      case "POST /v1/transcribe":
        turn = turn.then(() => transcribe(body));
        return turn;
      case "GET /v1/folders/list":
        return folders;
      case "POST /v1/folders/create":
        folders.push({ id: `folder-${folders.length + 1}`, name: body.name! });
        return folders.at(-1);
      case "POST /v1/notes/create":
        notes.push({ ...(body as Omit<Note, "id">), id: `note ${++made}` });
        return { id: notes.at(-1)!.id };
    }
    return undefined;
  }

  const server = createServer(async (request, response) => {
    const called = `${request.method} ${request.url}`;
    asked.push(called);
    const isOurs = request.headers.authorization === `Bearer ${token}`;
    const data = isOurs && (await answer(called, JSON.parse((await text(request)) || "{}")));
    response.statusCode = isOurs ? (data ? 200 : 404) : 401;
    response.end(JSON.stringify(data ? { data } : { error: { message: isOurs ? "Not found" : "No token" } }));
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const file = bridgeFile(home);
  mkdirSync(dirname(file), { recursive: true });
  const { port } = server.address() as AddressInfo;
  writeFileSync(file, JSON.stringify({ port, token }));

  return {
    folders,
    notes,
    /** Every request, in order. */
    asked,
    /** It ends; one that crashed leaves its file behind. */
    async stop({ crashes = false } = {}): Promise<void> {
      if (!crashes) rmSync(file, { force: true });
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
    },
  };
}
