import { holdsTyped } from '#core/kit/searchText';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';

const FIRST = { page: 1, limit: 100 };

/** Prescriptions that wait for review: the first ones, or those that fit what was typed, however many wait. */
export async function findPending(
  typed: string,
  signal?: AbortSignal,
): Promise<readonly PharmacyPrescriptionRow[]> {
  const first = async () => (await pharmacyService.getPendingPrescriptions(FIRST, signal)).rows;
  if (!typed) return first();
  try {
    return (await pharmacyService.getPendingPrescriptions({ ...FIRST, search: typed }, signal)).rows;
  } catch (error) {
    // Without a connection the device still has its copy of the first ones.
    const fitting = (await first()).filter(row =>
      holdsTyped([row.patient, row.rxId, ...row.lines.map(line => line.name)].join(' '), typed),
    );
    if (fitting.length === 0) throw error;
    return fitting;
  }
}
