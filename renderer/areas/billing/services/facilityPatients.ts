import { encountersService } from '#areas/frontdesk/services/encountersService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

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
export interface BillingPatient extends Fields {
  /** The patient's record. */
  _id: string;
  patientName: string;
  mrn?: unknown;
  veltoId?: unknown;
  /** Empty for somebody who is not here now. */
  encounterId: string;
  /** "OPD", "IPD", "ED" or as the server calls it. */
  encounterType: string;
}

/** Whoever waits for the discharge is still here, and is billed now. */
const HAS_ENDED = /^(complete|discharged|cancel|closed|ended|finished)/i;

export function billingPatientOf(row: Fields): BillingPatient {
  const person = isRecord(row.patient) ? row.patient : {};
  const patientId = asText(firstOf(row.patientId, idOf(person), row._id, row.id));
  const present = firstOf(row.encounterId, idOf(row.activeEncounter), idOf(row.encounter), row.id, row._id);
  const encounterId = asText(present);
  const isOver = HAS_ENDED.test(asText(firstOf(row.encounterStatus, row.status)));
  const name = [row.firstName, row.lastName].map(asText).filter(Boolean).join(' ');
  return {
    ...person,
    ...row,
    _id: patientId,
    id: patientId,
    patientName: asText(firstOf(row.patientName, row.name, name)) || 'Unknown',
    encounterId: isOver || encounterId === patientId ? '' : encounterId,
    encounterType: asText(firstOf(row.encounterType, row.type)),
  };
}

/** Who is here, by their visit or stay. */
export async function patientsByEncounter(signal?: AbortSignal): Promise<Map<string, BillingPatient>> {
  const { rows } = await encountersService.getFacilityPatients({ page: 1, limit: 200, type: 'ALL' }, signal);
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
