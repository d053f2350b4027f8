import type { Patient } from '#areas/patients/services/patient';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { type LatestVitals, latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { type AllergyState, allergiesInWords } from '#core/clinical/allergyState';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { pressureText } from '#core/clinical/vitalLimits';
import { isOfTheWard, STAY_HAS_ENDED } from '#core/clinical/wardMedicines';
import { paddedDay } from '#core/display/dates';
import { paddedMoment, wallTimeOf } from '#core/display/facilityTime';
import { asText, type Fields } from '#core/kit/answers';
import { ageOf, type DateValue, daysBetween, formatDateTime, timeNow } from '#core/kit/dates';
import { patientAge } from '#ui/people/patientFacts';
import type { Stay } from '../services/stay';
import { normalizeDischargeOutcome } from '../vocabulary';

/** Every field of a discharge summary, in the order in which it is stored; all are texts. */
const SUMMARY_FIELDS = [
  'patientName',
  'mrn',
  'age',
  'gender',
  'admissionDate',
  'dischargeDate',
  'ward',
  'bed',
  'attendingDoctor',
  'lengthOfStay',
  'hospital',
  'department',
  'reasonForAdmission',
  'chiefComplaint',
  'initialDiagnosis',
  'primaryDiagnosis',
  'primaryDiagnosisCode',
  'primaryDiagnosisCodeSet',
  'secondaryDiagnosis',
  'hospitalCourse',
  'investigations',
  'procedures',
  'medications',
  'conditionAtDischarge',
  'vitals',
  'woundStatus',
  'mobility',
  'diet',
  'activity',
  'woundCare',
  'medicationInstructions',
  'warningSigns',
  'followUpDoctor',
  'followUpDate',
  'followUpTests',
  'pendingResults',
  'treatingPhysician',
  'signature',
  'reportDate',
] as const;
export type SummaryField = (typeof SUMMARY_FIELDS)[number];
export type DischargeSummaryReport = Record<SummaryField, string>;

const EMPTY_REPORT = Object.fromEntries(SUMMARY_FIELDS.map(name => [name, ''])) as DischargeSummaryReport;

/** Whether somebody died in this stay: a later death says nothing of one from which they went home. */
export const endedInDeath = ({ dischargeOutcome, dischargeDate }: Stay, patient: object): boolean =>
  normalizeDischargeOutcome(dischargeOutcome) === 'died' || (isPatientDeceased(patient) && !dischargeDate);

/** What is for those who go home, or come again. */
export const FOR_HOME: readonly SummaryField[] = [
  ...(['medications', 'medicationInstructions', 'woundStatus', 'mobility', 'diet', 'activity'] as const),
  ...(['woundCare', 'warningSigns', 'followUpDoctor', 'followUpDate', 'followUpTests'] as const),
];

/** The summary of somebody who has died: the family reads it. */
export const withoutHome = (report: DischargeSummaryReport): DischargeSummaryReport =>
  Object.fromEntries(
    SUMMARY_FIELDS.map(name => [name, FOR_HOME.includes(name) ? '' : report[name]]),
  ) as DischargeSummaryReport;

/** What was stored laid over the empty report, so that an older one lacks nothing. */
export const reportOf = (fields: Fields): DischargeSummaryReport =>
  Object.fromEntries(SUMMARY_FIELDS.map(name => [name, asText(fields[name])])) as DischargeSummaryReport;

const currentOf = (orders: readonly MedicationOrder[]) =>
  orders.filter(order => medicineState(order) === 'current');

/** Orders of the stay that a new summary leaves out, so that the doctor can add them. */
export const leftOnTheWard = (orders: readonly MedicationOrder[]): string[] => [
  ...new Set(
    orders
      .filter(order => medicineState(order) === 'current' || order.endReason === STAY_HAS_ENDED)
      .filter(order => isOfTheWard(order))
      .map(order => medicineText(medicineFactsOf(order))),
  ),
];

/** Paused at the admission, and neither continued nor stopped since: whoever goes home still has them there. */
export const leftPaused = (orders: readonly MedicationOrder[]): string[] => [
  ...new Set(
    orders
      .filter(order => medicineState(order) === 'paused' && !isOfTheWard(order))
      .map(order => medicineText(medicineFactsOf(order))),
  ),
];

/** What somebody goes on taking: a course that has ended must not read like one to continue. */
export const takenHome = (orders: readonly MedicationOrder[]): MedicationOrder[] =>
  currentOf(orders).filter(order => !isOfTheWard(order));

export const medicationLines = (orders: readonly MedicationOrder[]): string =>
  takenHome(orders)
    .map(order => medicineText(medicineFactsOf(order)))
    .filter(Boolean)
    .map(line => `• ${line}`)
    .join('\n');

export const procedureLines = (bookings: readonly TheatreBooking[], zone?: string): string =>
  bookings
    .filter(({ status }) => ['completed', 'in_progress'].includes(status))
    .map(booking => {
      const { procedureNameSnapshot, scheduledStart, surgeonNameSnapshot } = booking;
      const day =
        scheduledStart && paddedDay(wallTimeOf(booking.actualStartTime || scheduledStart, zone)?.day);
      return [procedureNameSnapshot, day && `(${day})`, surgeonNameSnapshot && `— ${surgeonNameSnapshot}`]
        .filter(Boolean)
        .join(' ');
    })
    .filter(Boolean)
    .map(line => `• ${line}`)
    .join('\n');

/** What went wrong here, and the next hospital can't see: a swab that may still be inside, a reaction to blood. */
const leftBehind = ({ warnings = [] }: Patient): string[] =>
  warnings.filter(({ kind }) => ['count', 'transfusion'].includes(kind)).map(({ text }) => `• ${text}`);

function vitalsLine(vitals: LatestVitals | null, now: Date, zone?: string): string {
  if (!vitals) return '';
  const { systolicBP, diastolicBP, heartRate, temperature, oxygenSaturation, respiratoryRate } = vitals;
  const at = vitals.measuredAt ?? {};
  // One of another day says so, or it would pass for the state in which somebody went home.
  const dated = (text: string, time?: string) => {
    const wall = wallTimeOf(time, zone);
    const isOfToday = wall?.day === wallTimeOf(now, zone)?.day;
    return wall && !isOfToday ? `${text} (${formatDateTime(`${wall.day}T${wall.time}`)})` : text;
  };
  const pressure = pressureText({ systolic: systolicBP, diastolic: diastolicBP });
  return [
    pressure && dated(`BP ${pressure}`, at.bp),
    heartRate !== undefined && dated(`HR ${heartRate}`, at.heartRate),
    temperature !== undefined && dated(`Temp ${temperature}°C`, at.temp),
    oxygenSaturation !== undefined && dated(`SpO₂ ${oxygenSaturation}%`, at.spo2),
    respiratoryRate !== undefined && dated(`RR ${respiratoryRate}`, at.respiration),
  ]
    .filter(Boolean)
    .join(', ');
}

const eachWord = (text: string) =>
  text.replace(/_/g, ' ').replace(/(^|\s)\S/g, letter => letter.toUpperCase());

function stayText(days: unknown): string {
  const count = Number(days);
  return count > 0 ? `${count} day${count > 1 ? 's' : ''}` : '';
}

/** Begun days, as a stay is counted: somebody who leaves on the day after stayed one. */
function daysOfStay(from: DateValue, to: DateValue, zone?: string): number | undefined {
  const [began, ended] = [wallTimeOf(from, zone), wallTimeOf(to, zone)];
  return began && ended && Math.max(1, daysBetween(began.day, ended.day));
}

/** Whole years; of small children what says more. */
function ageText({ dateOfBirth }: Patient): string {
  const years = ageOf(dateOfBirth);
  if (years === undefined || years < 0) return '';
  return years < 2 ? patientAge({ dateOfBirth }) : String(years);
}

export interface SummarySources {
  admission: Stay;
  patient: Patient;
  patientId: string;
  hospital: string;
  medications: readonly MedicationOrder[];
  bookings: readonly TheatreBooking[];
  vitals: unknown;
  allergies: AllergyState;
  /** Of the hospital: the paper goes by its clock. */
  zone?: string;
  now?: Date;
}

/** The paper is all that the next doctor has: it always says what is known, or that nobody asked. */
const allergyLine = (state: AllergyState): string =>
  state.kind === 'named' ? `Allergies: ${allergiesInWords(state)}` : allergiesInWords(state);

/** A new summary, filled in with what is on record; the rest is for the doctor to write. */
export function buildSummary(sources: SummarySources): DischargeSummaryReport {
  const {
    admission,
    patient,
    patientId,
    hospital,
    medications,
    bookings,
    vitals,
    allergies,
    zone,
    now = timeNow(),
  } = sources;
  const hasDied = endedInDeath(admission, patient);
  const discharging = admission.dischargingDoctor;
  const attending = admission.attendingDoctor || discharging;
  const report = {
    ...EMPTY_REPORT,
    patientName: patient.name || admission.patientName,
    mrn: patient.mrn || patient.veltoId || patientId,
    age: ageText(patient),
    gender: patient.gender,
    admissionDate: paddedMoment(admission.admissionDate, zone),
    dischargeDate: paddedMoment(admission.dischargeDate || now, zone),
    ward: admission.ward,
    bed: admission.bedNumber,
    attendingDoctor: attending,
    lengthOfStay: stayText(
      admission.lengthOfStay ?? daysOfStay(admission.admissionDate, admission.dischargeDate || now, zone),
    ),
    hospital,
    department: admission.department,
    reasonForAdmission: admission.admissionReason,
    chiefComplaint: admission.chiefComplaint,
    initialDiagnosis: admission.provisionalDiagnosis,
    primaryDiagnosis: admission.finalDiagnosis || admission.provisionalDiagnosis,
    primaryDiagnosisCode: admission.finalDiagnosisCode,
    primaryDiagnosisCodeSet: admission.finalDiagnosisCodeSet,
    hospitalCourse: admission.dischargeSummary,
    procedures: [procedureLines(bookings, zone), ...leftBehind(patient)].filter(Boolean).join('\n'),
    medications: medicationLines(medications),
    medicationInstructions: allergyLine(allergies),
    // The last condition that somebody noted says nothing of whoever died here.
    conditionAtDischarge: hasDied ? 'Deceased' : eachWord(admission.condition),
    vitals: vitalsLine(latestVitals(vitals), now, zone),
    followUpDoctor: attending,
    treatingPhysician: discharging || attending,
    signature: discharging || attending,
    reportDate: paddedDay(wallTimeOf(admission.dischargeDate || now, zone)?.day),
  };
  return hasDied ? withoutHome(report) : report;
}
