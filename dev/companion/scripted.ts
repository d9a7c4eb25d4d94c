import type { CompanionLine } from "../../src/rewrite/companion-lines.ts";
import { createFields, type Field, written } from "./fields.ts";

/** How a companion, or the field that it reaches, misbehaves. */
export type Trouble = {
  /** Its answer takes so long. */
  lateMs?: number;
  /** It answers that it can't, and by which way it tried. */
  why?: string;
  via?: string;
  /** The field takes the write and keeps its text. */
  ignores?: boolean;
  dies?: boolean;
};
export type Troubles = { read?: Trouble; write?: Trouble };

type ScriptedDeps = {
  focused(): Field | null;
  say(line: CompanionLine): void;
  die(): void;
  later(run: () => void, ms: number): void;
  /** The companion's own clock. */
  seconds(): number;
};

/** A companion that does as a test says. */
export function createScripted({ focused, say, die, later, seconds }: ScriptedDeps) {
  const fields = createFields(focused, "com.example.mail");
  let troubles: Troubles = {};

  function write(text: string, { why, via, ignores }: Trouble): CompanionLine {
    if (why) return { t: "wrote", ok: false, why, ...(via && { via }) };
    return ignores ? { t: "wrote", ok: true, via: "value" } : fields.write(text);
  }
  function read({ why }: Trouble): CompanionLine {
    return why ? { t: "text", ok: false, why } : fields.read();
  }

  return {
    misbehave(how: Troubles): void {
      troubles = how;
    },
    command(line: string): void {
      const isRead = line === "read";
      const trouble = troubles[isRead ? "read" : "write"] ?? {};
      if (trouble.dies) {
        die();
        return;
      }
      // What was read grows old on its way; a late write happens late.
      const answer = isRead ? read(trouble) : undefined;
      const reply = () => say(answer ?? write(written(line), trouble));
      if (trouble.lateMs) later(reply, trouble.lateMs);
      else reply();
    },
    doubleTap(): void {
      const at = seconds();
      for (const [i, t] of (["sd", "su", "sd", "su"] as const).entries()) say({ t, ts: at + i * 0.1 });
    },
  };
}
