import { withOwnChanges } from '#core/offline/mergedLists';

/**
 * A list that is saved as a whole, with what colleagues have added to it since it was shown. Where it can't be read now,
 * what waits on this device is joined once it is sent.
 */
export async function joinLists<Entry>(
  { before, after }: { before: readonly Entry[]; after: readonly Entry[] },
  readNow: () => Promise<readonly Entry[] | undefined>,
): Promise<Entry[]> {
  const now = await readNow().catch(() => undefined);
  return now ? (withOwnChanges(now, { before, after }) as Entry[]) : [...after];
}
