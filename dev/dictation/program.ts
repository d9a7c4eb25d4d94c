// `node --import tsx dev/dictation/program.ts FOLDER` stands in for OpenWhispr, for an application whose home is FOLDER.
import { resolve } from "node:path";
import { startDictation } from "./start-dictation.ts";

const home = process.argv[2];
if (!home) throw new Error("Name the application's home folder.");
const dictation = await startDictation({ home: resolve(home), hear: (_file, lang) => `heard in ${lang}` });
console.log("The dictation program runs.");
for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, () => void dictation.stop());
