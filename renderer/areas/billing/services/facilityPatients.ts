import { encountersService } from '#areas/frontdesk/services/encountersService';
import { hasDied } from '#areas/patients/services/patient';
import { readAllPages } from '#core/kit/allPages';
import { asText, type Fields } from '#core/kit/answers';
import { reference, text } from '#core/kit/records';
import { type BilledPatient, billedPatientOf } from './billedPatient';

export type ChargeEncounterType = 'outpatient' | 'inpatient' | 'emergency';

const ENCOUNTER_TYPE_FROM_CODE: Record<string, ChargeEncounterType> = {
  IPD: 'inpatient',
  INPATIENT: 'inpatient',
  OPD: 'outpatient',
  OUTPATIENT: 'outpatient',
  ED: 'emergency',
  EMERGENCY: 'emergency',
};

/** The word of charges for a visit's code; undefined for one that nobody knows. */
export const chargeEncounterType = (code: unknown): ChargeEncounterType | undefined =>
  ENCOUNTER_TYPE_FROM_CODE[asText(code).trim().toUpperCase()];

/** A patient with the visit or stay of now, if there is one. */
export interface BillingPatient extends BilledPatient {
  /** Empty for somebody who is not here now. */
  encounterId: string;
  /** "OPD", "IPD", "ED" or as the server calls it. */
  encounterType: string;
}

/** Whoever waits for the discharge is still here, and is billed now. */
const HAS_ENDED = /^(complete|discharged|cancel|closed|ended|finished)/i;

const visitOf = reference('encounterId', 'activeEncounter', 'encounter', 'id', '_id');
const patientOfRow = reference('patientId', 'patient', '_id', 'id');
const stateOf = text('encounterStatus', 'status');
const typeOf = text('encounterType', 'type');

export function billingPatientOf(row: Fields): BillingPatient {
  const patient = billedPatientOf(row);
  const [_id, encounterId] = [patientOfRow(row), visitOf(row)];
  const isPresent = encounterId !== _id && !HAS_ENDED.test(stateOf(row));
  return {
    ...patient,
    _id,
    patientName: patient.patientName || 'Unknown',
    encounterId: isPresent ? encounterId : '',
    encounterType: typeOf(row),
    isDeceased: patient.isDeceased || hasDied(row),
  };
}

/** Who is here, by their visit or stay. */
export async function patientsByEncounter(signal?: AbortSignal): Promise<Map<string, BillingPatient>> {
  const { rows } = await readAllPages<Fields>(
    (page, limit) => encountersService.getFacilityPatients({ page, limit, type: 'ALL' }, signal),
    { keys: ['rows'], limit: 200 },
  );
  return new Map(rows.map(billingPatientOf).map(patient => [patient.encounterId, patient]));
}

/** The facility's patients who fit a text, each once. */
export async function findBillingPatients(
  search: string,
  signal?: AbortSignal,
  limit = 15,
): Promise<BillingPatient[]> {
  const { rows } = await encountersService.getFacilityPatients({ search, limit }, signal);
  const found = new Map<string, BillingPatient>();
  for (const patient of rows.map(billingPatientOf)) {
    // Somebody who was here before may be listed with that visit too.
    if (!found.get(patient._id)?.encounterId) found.set(patient._id, patient);
  }
  return [...found.values()];
}
