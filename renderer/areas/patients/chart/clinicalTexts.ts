import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { pressureText, readingDay } from '#core/clinical/vitalLimits';
import { formatGlucose, formatTemperature, withUnit } from '#core/display/measures';
import { asText, entriesIn, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDay, isToday } from '#core/kit/dates';
import { distinctNames } from '../services/healthLists';
import { cleanText, type PatientVisit } from '../services/patientVisit';
import type { VitalSeries } from '../shared/vitals/latestVitals';
import type { CurrentVitals } from './overview/currentVitals';

export { cleanText };

const fieldOf = (item: unknown, ...fields: readonly string[]): unknown =>
  isRecord(item) ? firstOf(...fields.map(field => cleanText(item[field]))) : item;

const medicinesIn = (visits: readonly PatientVisit[]) => visits.flatMap(visit => visit.medicines);

const NOT_KNOWN = 'N/A';

interface MedicationSources {
  /** Undefined while they are not known, which is not the same as none. */
  orders?: readonly MedicationOrder[];
  summary?: Fields;
  visits?: readonly PatientVisit[];
}

/** What the patient takes now, in a line and never cut; what is over is left out. */
export function currentMedicationsText({ orders, summary, visits = [] }: MedicationSources): string {
  if (orders) {
    const current = orders.filter(order => isCurrentMedicine(order));
    return (
      distinctNames(current.map(order => fieldOf(order, 'medicationName', 'name'))).join(', ') || NOT_KNOWN
    );
  }
  const told = summary?.currentMedications;
  const names = Array.isArray(told)
    ? distinctNames(told.map(item => fieldOf(item, 'name', 'medicationName')))
    : [cleanText(told)];
  return names.join(', ') || distinctNames(medicinesIn(visits)).join(', ') || NOT_KNOWN;
}

/** Every medicine ever ordered, else every one that the records name. */
export function medicationListText({ orders = [], visits = [] }: MedicationSources): string {
  const ordered = distinctNames(orders.map(order => fieldOf(order, 'medicationName', 'name', 'drug')));
  return (ordered.length > 0 ? ordered : distinctNames(medicinesIn(visits))).join(', ');
}

/** The newest that a visit says, with its day: what somebody had two years ago is no news of today. */
function newestSaid(visits: readonly PatientVisit[], name: 'diagnosis' | 'reason' | 'procedure'): string {
  const visit = visits.find(each => each[name]);
  if (!visit) return '';
  if (!visit.at || isToday(visit.at)) return visit[name];
  // The day stays in one line.
  return `${visit[name]} · ${formatDay(visit.at).replaceAll(' ', '\u00a0')}`;
}

/** The newest diagnosis that the patient's visits name. */
export const primaryDiagnosisText = (visits: readonly PatientVisit[]): string =>
  newestSaid(visits, 'diagnosis');

/** Why the patient came, as the newest visit that says it. */
export const visitReasonText = (visits: readonly PatientVisit[]): string => newestSaid(visits, 'reason');

/** What was last done for the patient. */
export const recentProcedureText = (visits: readonly PatientVisit[]): string =>
  newestSaid(visits, 'procedure');

const partsOf = (parts: readonly (readonly [name: string, value: unknown, unit?: string])[]): string =>
  parts
    .filter(([, value]) => firstOf(value) !== undefined)
    .map(([name, value, unit = '']) => `${name} ${asText(value)}${unit}`)
    .join(' · ');

/** The vitals of now in a line, else what the summary or the list row says of them. */
export function latestVitalsText(
  current: CurrentVitals,
  summary?: Fields,
  row?: { clinical?: Fields },
): string {
  const shown = (id: VitalSeries, write: (value: number | string) => string) => {
    const vital = current[id];
    if (!vital) return undefined;
    const day = readingDay(vital.time || undefined);
    // As it was measured: rounding belongs to charts.
    const value =
      id === 'bp' ? pressureText({ systolic: vital.value, diastolic: vital.secondaryValue }) : vital.value;
    return `${write(value)}${day && ` (${day})`}`;
  };
  const measured = partsOf([
    ['Sugar', shown('sugar', value => formatGlucose(Number(value)))],
    ['HR', shown('heartRate', value => withUnit(value, 'bpm'))],
    ['BP', shown('bp', value => withUnit(value, 'mmHg'))],
    ['Temp', shown('temp', value => formatTemperature(Number(value)))],
    ['SpO2', shown('spo2', value => `${value}%`)],
    ['RR', shown('respiration', value => withUnit(value, '/min'))],
  ]);
  const told = summary?.latestVitals;
  const summed = isRecord(told)
    ? partsOf([
        ['BP', told.bp],
        ['HR', asText(told.heartRate)],
        ['Temp', asText(told.temperature)],
        ['SpO2', firstOf(asText(told.spO2), asText(told.oxygenSaturation))],
      ])
    : cleanText(told);
  return measured || summed || cleanText(row?.clinical?.vitals) || NOT_KNOWN;
}

/** The summary of all records, with what its clinical part says over the rest. */
export function patientSummaryOf(answer: Fields | undefined): Fields | undefined {
  if (!answer) return undefined;
  const clinical = isRecord(answer.clinicalSummary) ? answer.clinicalSummary : {};
  const procedures = distinctNames(entriesIn(clinical.recentProcedures)).join(', ');
  return {
    ...answer,
    activeDiagnosis: firstOf(clinical.activeDiagnosis, answer.activeDiagnosis),
    diagnosis: firstOf(clinical.diagnosis, answer.diagnosis),
    recentProcedure: firstOf(procedures, clinical.recentProcedure, answer.recentProcedure),
  };
}
