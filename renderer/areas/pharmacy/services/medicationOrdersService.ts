import { readOfPatient } from '#areas/patients/services/patientReads';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** A medicine that was prescribed to a patient. No field is certain. */
export interface MedicationOrder extends Fields {
  _id?: string;
  id?: string;
  medicationName?: string;
  name?: string;
  drug?: string;
  dosage?: string;
  dosageUnit?: string;
  dose?: string;
  frequency?: string;
  route?: string;
  status?: string;
  prescribedBy?: string;
  prescribedAt?: string;
  orderedAt?: string;
  createdAt?: string;
  startDate?: string;
}

/** Prescriptions. */
export const medicationOrdersService = {
  getByPatient: (
    patientId: string,
    query?: Readonly<Record<string, unknown>>,
    signal?: AbortSignal,
  ): Promise<unknown> =>
    readOfPatient(patientId, id => path`/medications/orders/patient/${id}`, { query, signal }),
};
