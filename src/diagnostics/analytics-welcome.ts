import { OB_STEP, type ObStep } from "./analytics-mapping.ts";
import type { EmitDiag } from "./diagnostics.ts";

type Token = (typeof OB_STEP)[ObStep];

/** Reports how far people get in the onboarding. The upload leaves these reports out after a No to analytics. */
export function createWelcomeReport(emit: EmitDiag) {
  let last: Token | null = null;
  let via: "next" | "skip" | null = null;
  const tell = (fields: Record<string, string>) => emit("app.onboarding", fields);

  return {
    shows(step: ObStep = "intro"): void {
      const now = OB_STEP[step];
      if (now === last) return;
      if (!last) tell({ phase: "shown" });
      else {
        tell({ phase: "step", ...(via && { via }), from: last, to: now });
        via = null;
      }
      last = now;
    },
    pressed(action: string): void {
      if (action === "ob:next") via = "next";
      if (action === "ob:skip") via = "skip";
      if (action === "ob:back") via = null;
      if (action === "onboarding:finish" && last) tell({ phase: "done" });
    },
    /** A meeting takes the window away from the onboarding, which is shown anew afterwards. */
    left(): void {
      last = null;
      via = null;
    },
  };
}
