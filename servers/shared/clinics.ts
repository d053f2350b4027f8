import { refuse } from '../kit/answers';
import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Reading } from '../sample/care';
import { type Patient, yearsOf } from '../sample/patients';
import type { Department } from '../sample/places';
import { tellIfCritical } from './criticalVitals';
import { headsOf, needTab } from './departmentAccess';
import { activeIn, enrolmentAsked, type FollowUp, noteActivity, ofSeveral } from './departmentPatients';
import { type Enrolment, enrolmentsOf, patientOfEnrolment } from './enrolments';
import { notify } from './notifications';
import { needAlive, presentEncounter } from './patientNow';
import { READING_KINDS } from './readings';

/** The patient of a clinic whom a request is about, if the person may see (or change) what the clinic keeps. */
export function clinicPatient(call: Call, level: 'view' | 'edit' = 'view') {
  const { department, access } = needTab(call, 'specialty', level);
  const enrolment = enrolmentAsked(call);
  const patient = patientOfEnrolment(call, enrolment);
  if (level === 'edit') {
    needAlive(call, patient._id);
    if (enrolment.status !== 'active')
      refuse(409, 'This enrolment is closed. Reopen the enrolment first.', { code: 'ENROLMENT_CLOSED' });
  }
  return { department, access, enrolment, patient };
}

/** Writes down what was done in a clinic's part of a record, for the department's audit trail. */
export const noteClinic = (
  call: Call,
  enrolment: Enrolment,
  action: string,
  resource: string,
  metadata?: Fields,
): void =>
  noteActivity(call, enrolment.departmentId, { action, resource, tab: 'specialty', enrolment, metadata });

/** The clinic's patients of now; of one case officer only, where a list asks for them. */
export const clinicPatients = (call: Call, departmentId: string): Enrolment[] =>
  activeIn(call, departmentId).filter(
    ({ assignedOfficerId }) => !call.query.officerId || assignedOfficerId === call.query.officerId,
  );

/** What a clinic keeps of a patient, also from before they left it and came again; what is of now comes first. */
export const keptOf = <T extends { enrolmentId: string }>(
  call: Call,
  table: string,
  { patientId, departmentId }: Pick<Enrolment, 'patientId' | 'departmentId'>,
): (T & Row)[] =>
  enrolmentsOf(call)
    .by('patientId', patientId)
    .filter(each => each.departmentId === departmentId)
    .reverse()
    .flatMap(({ _id }) => call.table<T>(table).by('enrolmentId' as keyof T & string, _id));

/** The record that an address names, if it is this patient's: also one from before they left the clinic and came again. */
export function keptRow<T extends { enrolmentId: string }>(
  call: Call,
  table: string,
  id: unknown,
  { patientId, departmentId }: Enrolment,
): T & Row {
  const row = call.table<T>(table).need(id);
  const written = enrolmentsOf(call).get(row.enrolmentId);
  return written?.patientId === patientId && written.departmentId === departmentId
    ? row
    : refuse(404, 'This belongs to another patient');
}

/** Who it is, for a row of a board; asked anew each time, so that a corrected name or number is seen at once. */
export function clinicRow(call: Call, enrolment: Enrolment) {
  const patient = call.table<Patient>('patients').get(enrolment.patientId);
  return {
    enrolmentId: enrolment._id,
    patientId: enrolment.patientId,
    deptRegNo: enrolment.deptRegNo,
    displayName: patient?.fullName,
    ...ofSeveral(patient),
    firstName: patient?.firstName,
    lastName: patient?.lastName,
    mrn: patient?.mrn,
    gender: patient?.gender,
    dateOfBirth: patient?.dateOfBirth,
    age: patient && Math.floor(yearsOf(patient)),
    phone: patient?.phoneNumber && [patient.phoneCountryCode, patient.phoneNumber].filter(Boolean).join(' '),
  };
}

const OPENS_AFTER = 9 * 3_600_000;

/** Expects somebody again: what a clinic plans stands among the follow-ups of the department. */
export const expectAgain = (
  call: Call,
  enrolment: Enrolment,
  day: string,
  notes: string,
  /** What it is for, such as the cycle of a treatment: notes may change. */
  about: Fields = {},
): void => {
  const dueAt = new Date(Date.parse(startOfDay(day, call.query.tz)) + OPENS_AFTER).toISOString();
  call.table<FollowUp>('enrolment-follow-ups').add({
    ...about,
    enrolmentId: enrolment._id,
    departmentId: enrolment.departmentId,
    dueAt,
    type: 'visit',
    notes,
    status: 'due',
  });
};

/** Whoever came is expected no more for what was due until then; a later visit gives way to what was decided now. */
export function endExpected(
  call: Call,
  expected: readonly (FollowUp & Row)[],
  day: string,
  later?: 'rescheduled' | 'cancelled',
): void {
  const end = startOfDay(day, call.query.tz, 1);
  for (const { _id, status, dueAt } of expected) {
    const became = dueAt < end ? 'done' : later;
    if (status === 'due' && became)
      call.table<FollowUp>('enrolment-follow-ups').update(_id, { status: became });
  }
}

const NOON = 12 * 3_600_000;

/** When something of a day was measured: what is written down days later is not the newest reading. */
export const measuredOn = (call: Call, day: string): string =>
  day === todayOf(call)
    ? new Date().toISOString()
    : new Date(Date.parse(startOfDay(day, call.query.tz)) + NOON).toISOString();

/** What a clinic's form calls its measurements, by the kind of reading. */
const MEASURED: Readonly<Record<string, string>> = {
  heartRate: 'heart-rate',
  weightKg: 'weight',
  heightCm: 'height',
  fastingGlucose: 'glucose',
  randomGlucose: 'glucose',
};

/** A clinic's measurements are vital signs of the patient: wards see them, and a critical one alarms. */
export function fileReadings(
  call: Call,
  enrolment: Enrolment,
  values: Fields,
  recordedAt = new Date().toISOString(),
  /** What it was measured for: wards see it, so that it names no clinic. */
  about: Fields = {},
): void {
  const { patientId, facilityId } = enrolment;
  const { systolicBP: systolic, diastolicBP: diastolic } = values;
  const { firstName, lastName, _id: recordedBy } = call.user;
  const add = (kind: string, value: unknown, fields: Fields) =>
    call.table<Reading>('patient-vitals').add({
      kind,
      value,
      patientId,
      facilityId,
      recordedAt,
      recordedBy,
      unit: READING_KINDS[kind]!.unit,
      recordedByName: `${firstName} ${lastName}`,
      source: 'clinic',
      ...about,
      ...fields,
    });
  if (systolic && diastolic) add('blood-pressure', `${systolic}/${diastolic}`, { systolic, diastolic });
  for (const [name, kind] of Object.entries(MEASURED))
    if (typeof values[name] === 'number')
      add(kind, values[name], { [READING_KINDS[kind]!.field]: values[name] });
  const critical = tellIfCritical(call, patientId).filter(each => each.recordedAt === recordedAt);
  if (critical.length > 0 && !presentEncounter(call, patientId, facilityId))
    tellClinic(call, enrolment, critical.map(({ text }) => text).join(', '));
}

/** Of somebody whom no ward and no visit looks after nobody else would hear. */
function tellClinic(call: Call, { patientId, departmentId, assignedOfficerId }: Enrolment, found: string) {
  const name = call.table<Patient>('patients').get(patientId)?.fullName;
  const department = call.table<Department>('departments').get(departmentId);
  for (const hearer of assignedOfficerId ? [assignedOfficerId] : headsOf(call, department))
    if (hearer !== call.user._id)
      notify(call, hearer, {
        title: 'Critical vital signs',
        message: `${name}: ${found}`,
        type: 'critical',
        priority: 'urgent',
        patientId,
        patientName: name,
      });
}
