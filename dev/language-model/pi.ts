// Stands in for the command line of the owner's language model: the same arguments, and answers by rules. A prompt
// that is too long for an argument comes through the standard input.
import { text } from "node:stream/consumers";
import { answerTo } from "./answer.ts";

const args = process.argv.slice(2);
const at = args.indexOf("--system-prompt");
if (at < 0) {
  console.error("Nothing asked: --system-prompt is missing.");
  process.exit(2);
}
const [system = "", prompt = await text(process.stdin)] = args.slice(at + 1);
console.log(answerTo(system, prompt));
