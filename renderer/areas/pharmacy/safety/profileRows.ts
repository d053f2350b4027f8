import { type Patient, patientOf } from '#areas/patients/services/patient';
import { wordedDose, wordedRhythm, wordedRoute } from '#core/clinical/medicineFacts';
import {
  asNumber,
  asText,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  recordOf,
  recordsIn,
} from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import { HELD_AT_PHARMACY, isHeldAtPharmacy } from '../services/currentMedicines';
import { type MedicationOrder, medicationOrderOf } from '../services/medicationOrder';
import { personIn } from '../services/personIn';

/** What dosing depends on; empty where nothing is recorded. */
interface MedicationProfile {
  patient: Patient;
  weight: string;
  weightAt: string;
  renalFunction: string;
  renalFunctionAt: string;
  hepaticStatus: string;
  /** The profile's own list, where it has one. */
  medicines?: MedicationOrder[];
}

/** An empty list says only that the profile has none: the patient's orders may name some. */
const listIn = (...values: unknown[]): MedicationOrder[] | undefined =>
  values
    .map(value => recordsIn(value))
    .find(rows => rows.length > 0)
    ?.map(medicationOrderOf);

export function medicationProfileOf(answer: unknown, patientId: string): MedicationProfile {
  const profile = recordOf(answer) ?? {};
  const person = [profile.demographics, profile.patient].find(isRecord) ?? profile;
  const patient = patientOf({ ...profile, ...person, _id: patientId });
  const weight = patient.weight ?? asNumber(person.weightKg ?? profile.weightKg);
  return {
    patient: { ...patient, name: patient.name || 'Unknown Patient' },
    weight: weight === undefined ? '' : `${weight}\u00a0kg`,
    weightAt: asText(firstOf(person.weightAt, profile.weightAt)),
    renalFunction: asText(firstOf(profile.eGFR, profile.egfr, profile.renalFunction)),
    renalFunctionAt: asText(profile.eGFRAt),
    hepaticStatus: asText(firstOf(profile.hepaticStatus, profile.hepaticFunction)),
    medicines: listIn(profile.activeMedications, profile.currentMedications),
  };
}

export interface ProfileMedicine {
  id: string;
  drug: string;
  dose: string;
  frequency: string;
  route: string;
  startDate: string;
  prescriber: string;
  status: string;
}

export const profileMedicineOf = (order: MedicationOrder, at = 0): ProfileMedicine => ({
  id: order._id || String(at),
  drug: order.medicationName || 'N/A',
  dose: wordedDose(order.dosage, order.dosageUnit),
  frequency: wordedRhythm(order),
  route: wordedRoute(order.route),
  startDate: order.startDate || order.prescribedAt,
  prescriber: order.prescriber,
  status: isHeldAtPharmacy(order) ? HELD_AT_PHARMACY : order.status || 'active',
});

/** Servers put an account's identifier where a name belongs. */
export const dispenserName = (text: string): string =>
  /^[0-9a-f-]{36}$/i.test(text) || text.length >= 40 ? '' : text;

export const INTERVENTION_TYPES = vocabulary({
  dose_adjustment: ['Dose adjustment'],
  interaction: ['Interaction'],
  duplicate_therapy: ['Duplicate therapy'],
  allergy: ['Allergy'],
  formulary: ['Formulary'],
  counselling: ['Counselling'],
  returned: ['Prescription returned'],
});

export interface PharmacistIntervention {
  id: string;
  date: string;
  patient: string;
  /** With the number and age that tell namesakes apart. */
  person: Fields;
  type: string;
  prescriber: string;
  description: string;
  /** "accepted", "rejected" or "pending". */
  outcome: string;
  pharmacist: string;
}

const nameIn = (value: unknown) => (isRecord(value) ? asText(value.name) : asText(value));

export function interventionOf(row: Fields, at = 0): PharmacistIntervention {
  const patient = asText(row.patientName) || nameIn(row.patient);
  return {
    id: idOf(row) || String(at),
    date: asText(firstOf(row.date, row.createdAt)),
    patient,
    person: personIn(isRecord(row.patient) ? row.patient : {}, row, patient),
    type: asText(firstOf(row.type, row.interventionType)),
    prescriber: asText(row.prescriberName) || nameIn(row.prescriber),
    description: asText(row.description),
    outcome: asText(firstOf(row.outcome, row.status)) || 'pending',
    pharmacist: nameIn(row.pharmacist),
  };
}

export const INTERVENTION_OUTCOMES = vocabulary({
  accepted: ['Accepted'],
  rejected: ['Rejected'],
  pending: ['Pending'],
});
