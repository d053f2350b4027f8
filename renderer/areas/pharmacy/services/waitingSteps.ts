import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { orderIdsOf, type PharmacyPrescriptionRow } from './prescriptionRows';

/** Prescriptions as they will stand once this device has sent what waits: nobody should decide them twice. */
export async function withWaitingSteps(
  rows: readonly PharmacyPrescriptionRow[],
): Promise<PharmacyPrescriptionRow[]> {
  const { byRecord } = await waitingWrites();
  const statusOf = (orderId: string) =>
    (byRecord.get(orderId) ?? [])
      .filter(change => !isTaken(change) && !change.refused)
      .map(({ fields }) => asText(fields.status))
      .findLast(Boolean);
  return rows.map(row => {
    const steps = orderIdsOf(row).map(statusOf);
    const [status] = steps;
    if (!steps.some(Boolean)) return row;
    return { ...row, status: status && steps.every(Boolean) ? status : row.status, _isLocal: true };
  });
}
