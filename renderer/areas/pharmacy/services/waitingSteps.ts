import { isTaken, waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import type { HandedOut } from './handedOut';
import { orderIdsOf, type PharmacyPrescriptionRow } from './prescriptionRows';

/** The status that a record will have once this device has sent what waits; empty where nothing does. */
async function waitingStatuses(): Promise<(id: string) => string> {
  const { byRecord } = await waitingWrites();
  return id =>
    (byRecord.get(id) ?? [])
      .filter(change => !isTaken(change) && !change.refused)
      .map(({ fields }) => asText(fields.status))
      .findLast(Boolean) ?? '';
}

/** Prescriptions as they will stand once this device has sent what waits: nobody should decide them twice. */
export async function withWaitingSteps(
  rows: readonly PharmacyPrescriptionRow[],
): Promise<PharmacyPrescriptionRow[]> {
  const statusOf = await waitingStatuses();
  return rows.map(row => {
    const steps = orderIdsOf(row).map(statusOf);
    const [status] = steps;
    if (!steps.some(Boolean)) return row;
    return { ...row, status: status && steps.every(Boolean) ? status : row.status, _isLocal: true };
  });
}

/** What a patient has taken along is collected, also while the server doesn't know it yet. */
export async function withWaitingCollections(rows: readonly HandedOut[]): Promise<HandedOut[]> {
  const statusOf = await waitingStatuses();
  return rows.map(row => (statusOf(row.id) === 'collected' ? { ...row, isCollected: true } : row));
}
