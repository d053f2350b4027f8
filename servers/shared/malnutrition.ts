import { malnutritionByArm } from '#core/clinical/malnutrition';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { asNumber } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { ChildMeasurement } from '../sample/clinicsBoards';
import type { Patient } from '../sample/patients';

/** The upper arm of a child as it was measured last, and how malnourished it was by it. */
export function armOf(call: Call, patient: Patient) {
  const newest = call
    .table<ChildMeasurement & Row>('ehr:growth-patient-vitals')
    .by('patientId', patient._id)
    .filter(({ muac }) => muac)
    .sort((a, b) => b.recordedAt.localeCompare(a.recordedAt))[0];
  if (!newest) return undefined;
  const { _id: id, muac, recordedAt } = newest;
  const status = malnutritionByArm(muac, ageDaysOf(patient, recordedAt));
  return status && { id, status, cm: asNumber(muac)!, recordedAt };
}

/** Whoever was not measured for longer counts as not measured. */
const MOST_MS = 90 * 86_400_000;

/** "Severe acute malnutrition, MUAC 11 cm": it stays until somebody has measured again. */
export function malnutritionDanger(call: Call, patient: Patient) {
  const arm = patient.isDeceased ? undefined : armOf(call, patient);
  if (arm?.status !== 'sam' || Date.parse(arm.recordedAt) < Date.now() - MOST_MS) return undefined;
  const { id, cm, recordedAt } = arm;
  return { id, text: `Severe acute malnutrition, MUAC ${cm} cm`, recordedAt };
}
