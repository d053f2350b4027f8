import { asText, type Fields, firstOf } from '#core/kit/answers';
import { code, flag, type RecordBy, recordReader, text, texts } from '#core/kit/records';
import { patientFields } from './patient';

const typeOfVisit = text('type', 'encounterType', 'activeEncounter.type');

const rowOf = recordReader('patient', {
  ...patientFields,
  /** As somebody stated it, where no day of birth is known. */
  age: text('age', 'patientAge'),
  /** "IPD", "OPD" or "ED", which some rows call "EMERGENCY". */
  type: row => typeOfVisit(row).toUpperCase().replace('EMERGENCY', 'ED'),
  status: text('status', 'encounterStatus'),
  /** Some rows say it where others tell how far the visit is. */
  condition: row => (/^critical$/i.test(asText(row.status)) ? 'critical' : patientFields.condition(row)),
  isAdmitted: row => [row.state, row.status].includes('Admitted'),
  /** As the server lists them: `allergyState` reads them. */
  allergyFlags: ({ allergyFlags }): unknown => allergyFlags,
  latestVitals: (row): unknown => firstOf(row.vitalsSnapshot, row.latestVitals),
  /** Critical results and readings that nobody has answered: "Glucose 2.1 mmol/L". */
  criticalFindings: texts('criticalFindings'),
  triage: code('triageLevel', 'priority'),
  nextAction: text('nextAction'),
  dischargeReady: flag('dischargeReady'),
  pendingLabs: flag('pendingLabs'),
});

/** Somebody who is in the hospital now, as the worklists of wards and front desk show them. */
export interface ActivePatient extends RecordBy<typeof rowOf> {
  /** The row as it came, for the screens that read a patient by themselves. */
  source: Fields;
}

export const activePatientOf = (source: Fields): ActivePatient => ({ ...rowOf(source), source });
