/**
 * For what is saved in several steps: runs each step once, and a second try repeats only what failed. The name of a
 * step says what it depends on: `await once(`nurse ${nurseId}`, () => assignNurse(nurseId))`.
 */
export function eachOnce() {
  const done = new Map<string, unknown>();
  return async <Result>(step: string, run: () => Promise<Result>): Promise<Result> => {
    if (!done.has(step)) done.set(step, await run());
    return done.get(step) as Result;
  };
}
