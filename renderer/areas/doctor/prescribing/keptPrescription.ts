import { isRecord } from '#core/kit/answers';
import { PrescribingMemory } from './prescribeAndSign';
import { emptyDraft, type PrescriptionDraft, type PrescriptionLine } from './prescriptionDraft';

/** A prescription as it was left: its lines, the medicine in the form, and the orders made of them already. */
export interface KeptPrescription {
  medicines: readonly PrescriptionLine[];
  form?: PrescriptionDraft;
  ordered?: PrescribingMemory;
}

const readDraft = (stored: unknown): PrescriptionDraft | undefined =>
  isRecord(stored) ? { ...emptyDraft(), ...stored } : undefined;

const readLine = (stored: unknown): PrescriptionLine[] => {
  const data = isRecord(stored) ? readDraft(stored.data) : undefined;
  return isRecord(stored) && typeof stored.id === 'string' && data ? [{ id: stored.id, data }] : [];
};

export function readPrescription(stored: unknown): KeptPrescription {
  const kept = isRecord(stored) ? stored : {};
  return {
    medicines: Array.isArray(kept.medicines) ? kept.medicines.flatMap(readLine) : [],
    form: readDraft(kept.form),
    ordered: PrescribingMemory.read(kept.ordered),
  };
}
