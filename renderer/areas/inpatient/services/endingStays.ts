import { waitingWrites } from '#core/http/waitingWrites';
import { idOf } from '#core/kit/answers';

/** Leaves out stays whose discharge waits on this device: nobody should end them a second time. */
export async function withoutEnding<Stay extends object>(
  collection: string,
  stays: readonly Stay[],
): Promise<Stay[]> {
  const { changes } = await waitingWrites();
  const ending = new Set(
    changes
      .filter(change => change.collection === collection && !change.refused && change.fields.dischargeSummary)
      .map(({ id }) => id),
  );
  return stays.filter(stay => !ending.has(idOf(stay)));
}
