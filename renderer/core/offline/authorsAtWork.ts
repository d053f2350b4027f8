/**
 * What a pass has under way can no longer be overtaken: it might reach its server after the later change. So passes
 * share a lock for each author whose writes they send, and whoever overtakes some of them has it alone for a moment.
 */
const nameOf = (author: string) => `velto-offline-sync of ${author}`;

export async function whileSending<T>(authors: readonly string[], work: () => Promise<T>): Promise<T> {
  const [author, ...others] = authors;
  const locks = globalThis.navigator?.locks;
  if (author === undefined || !locks) return work();
  return locks.request(nameOf(author), { mode: 'shared' }, () => whileSending(others, work));
}

/** Gives undefined, and does nothing, while a pass sends writes of one of these authors. */
export async function whileNothingIsSent<T>(
  authors: readonly string[],
  work: () => Promise<T>,
): Promise<T | undefined> {
  const [author, ...others] = authors;
  const locks = globalThis.navigator?.locks;
  if (author === undefined || !locks) return work();
  return locks.request(nameOf(author), { ifAvailable: true }, lock =>
    lock ? whileNothingIsSent(others, work) : undefined,
  );
}
