import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { waitingWrites } from '#core/http/waitingWrites';
import { chosenEntries, countEntries, withOwnChanges } from '#core/offline/mergedLists';

/** What waits on this device is not in the server's list yet, and was taken out by nobody. */
async function unsentOf<Entry>(entries: readonly Entry[], now: readonly Entry[]): Promise<Entry[]> {
  const { changes } = await waitingWrites();
  const lists = changes.filter(({ refused }) => !refused).flatMap(({ fields }) => Object.values(fields));
  const waiting = new Set(
    lists.flatMap(list => (Array.isArray(list) ? list : [])).map(each => JSON.stringify(each)),
  );
  const there = countEntries(now);
  return chosenEntries(entries, (each, place) => waiting.has(JSON.stringify(each)) && place > there(each));
}

/**
 * A list that is saved as a whole, with what colleagues have added to it since it was shown, as the fields to send: the
 * server joins what comes between this reading and the write by the list that was read, `agentsKnown` of `agents`. Where it can't be read now,
 * what waits on this device is joined once it is sent. This device's own copy may lack what waits here: whoever joined that
 * would take it out.
 */
export async function joinLists<Name extends string, Entry>(
  name: Name,
  { before, after }: { before: readonly Entry[]; after: readonly Entry[] },
  readNow: () => Promise<readonly Entry[] | undefined>,
): Promise<Record<Name, Entry[]>> {
  const now = await watchDeviceAnswers(readNow).catch(() => undefined);
  if (!now?.value || now.fromDevice) return { [name]: [...after] } as Record<Name, Entry[]>;
  const present = [...now.value, ...(await unsentOf(before, now.value))];
  const joined = withOwnChanges(present, { before, after });
  return { [name]: joined, [`${name}Known`]: now.value } as Record<Name, Entry[]>;
}
