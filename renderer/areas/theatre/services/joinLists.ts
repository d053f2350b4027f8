import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { withOwnChanges } from '#core/offline/mergedLists';

/**
 * A list that is saved as a whole, with what colleagues have added to it since it was shown. Where it can't be read now,
 * what waits on this device is joined once it is sent. This device's own copy may lack what waits here: whoever joined that
 * would take it out.
 */
export async function joinLists<Entry>(
  { before, after }: { before: readonly Entry[]; after: readonly Entry[] },
  readNow: () => Promise<readonly Entry[] | undefined>,
): Promise<Entry[]> {
  const now = await watchDeviceAnswers(readNow).catch(() => undefined);
  if (!now?.value || now.fromDevice) return [...after];
  return withOwnChanges(now.value, { before, after }) as Entry[];
}
