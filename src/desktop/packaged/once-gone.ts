/**
 * The shell's own windows and pages throw at every call once they are gone. With this, such a call does nothing, and
 * answers what `answers` holds under its name: `refused` for every call that answers a promise.
 */
export function silentOnceGone<Calls extends object>(
  calls: Calls,
  isGone: () => boolean,
  answers: Partial<Calls>,
): Calls {
  const guarded = Object.entries(calls).map(([name, call]) => {
    if (typeof call !== "function") return [name, call];
    const answer = answers[name as keyof Calls] as ((...args: unknown[]) => unknown) | undefined;
    return [name, (...args: unknown[]) => (isGone() ? answer?.(...args) : call(...args))];
  });
  return Object.fromEntries(guarded) as Calls;
}

export const refused = () => Promise.reject(new Error("The page is gone."));
