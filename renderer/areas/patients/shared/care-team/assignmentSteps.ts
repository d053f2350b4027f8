/** Runs each step of an assignment once: a second try repeats only what failed. */
export function assignmentSteps() {
  const done = new Set<string>();
  return async (step: string, run: () => Promise<unknown>): Promise<void> => {
    if (done.has(step)) return;
    await run();
    done.add(step);
  };
}
