import { makeSure } from '#areas/billing/shared/makeSure';
import { serverNow } from '#core/http/serverTime';
import { formatDateTime } from '#core/kit/dates';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { sameReturn } from './wardSupplyRules';

const PATIENCE_MS = 5_000;

type WardReturn = Parameters<typeof pharmacyService.createWardReturn>[0];

/** Sends a return; where the other side seems to have written it down already, somebody says first that it is another. */
export async function returnOnce(back: WardReturn, failed?: string) {
  // What came back must not stay unrecorded because nobody could look.
  const known = await pharmacyService
    .getWardReturns({ wardId: back.wardId, limit: 50 }, AbortSignal.timeout(PATIENCE_MS))
    .catch(() => undefined);
  const items = back.items.map(({ drugCode, quantity, batchNumber }) => ({
    drugCode: String(drugCode),
    quantity: Number(quantity),
    batchNumber: String(batchNumber ?? ''),
  }));
  const same = sameReturn(known?.rows ?? [], items, serverNow().getTime());
  await makeSure(
    same && {
      title: 'Is this another return?',
      message: `${same.by || 'Somebody'} has recorded ${same.number || 'a return'} of this ward at ${formatDateTime(same.createdAt)}: ${same.items
        .map(({ quantity, medicineName }) => `${quantity} ${medicineName}`)
        .join(', ')}. Recorded twice, the stock would be too high.`,
      confirmLabel: 'Record another return',
      cancelLabel: 'Go back',
    },
  );
  return pharmacyService.createWardReturn(back).catch(inPharmacyWords(failed));
}
