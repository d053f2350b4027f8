import { refuse } from '../kit/answers';
import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import { holdsTyped } from '../kit/searchText';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import { readableIllnesses } from './asRead';
import { presentTeam } from './careTeam';
import { bedsideAlarmsOf } from './criticalVitals';
import { departmentAsked } from './departmentAccess';
import { dangersOf } from './dischargeReady';
import { type Enrolment, enrolmentsOf, statusNow } from './enrolments';
import { malnutritionDanger } from './malnutrition';
import { nurseOf, presentEncounter, stayWithCare } from './patientNow';
import { visitAsRead } from './recordRows';
import { riskLevelOf } from './riskFactors';
import { seenInClinic } from './seenInClinic';

export interface FollowUp {
  enrolmentId: string;
  departmentId: string;
  dueAt: string;
  type: string;
  notes?: string;
  /** due, done, missed, rescheduled, cancelled */
  status: string;
  [more: string]: unknown;
}

/** When today (or a later day) begins for whoever asks: what is due today is not late yet. */
export const midnightOf = (call: Call, daysLater = 0): string =>
  startOfDay(todayOf(call), call.query.tz, daysLater);

const followUpsOf = (call: Call, enrolmentId: string) =>
  call.table<FollowUp>('enrolment-follow-ups').by('enrolmentId', enrolmentId);

export const openFollowUps = (call: Call, enrolmentId: string): (FollowUp & Row)[] =>
  followUpsOf(call, enrolmentId)
    .filter(({ status }) => status === 'due')
    .sort((a, b) => a.dueAt.localeCompare(b.dueAt));

/** When the department saw somebody last: at a visit, in a bed or in its clinic; an empty text for never. */
function seenHere(call: Call, { patientId, departmentId }: Pick<Enrolment, 'patientId' | 'departmentId'>) {
  const isHere = (each: { departmentId?: string }) => each.departmentId === departmentId;
  const visits = call.table<Encounter>('encounters').by('patientId', patientId).filter(isHere);
  const booked = call
    .table<Appointment>('appointments')
    .by('patientId', patientId)
    .filter(each => isHere(each) && each.status === 'completed');
  return [
    ...visits.map(({ startedAt }) => startedAt),
    ...booked.map(({ startTime }) => startTime),
    ...seenInClinic(call, { patientId, departmentId }),
  ].reduce((latest, at) => (at > latest ? at : latest), '');
}

/** Enrolling somebody is not seeing them. */
export const lastSeenOf = (call: Call, row: Enrolment): string =>
  [row.lastSeenAt ?? '', seenHere(call, row)].sort().at(-1) ?? '';

/**
 * What somebody was expected for before a moment and did not come to. A visit written down as missed stays among them until
 * another one is planned, or they were seen here: else nobody would look for them any more.
 */
export function notCome(call: Call, { _id, patientId, departmentId }: Enrolment, before: string): FollowUp[] {
  const known = followUpsOf(call, _id)
    .filter(({ status }) => status === 'due' || status === 'done' || status === 'missed')
    .sort((a, b) => a.dueAt.localeCompare(b.dueAt));
  const open = known.filter(({ status }) => status === 'due');
  if (open.length > 0) return open.filter(({ dueAt }) => dueAt < before);
  const last = known.at(-1);
  if (last?.status !== 'missed' || last.dueAt >= before) return [];
  return seenHere(call, { patientId, departmentId }) > last.dueAt ? [] : [last];
}

/** After how many days a department looks for somebody who did not come. */
export function defaulterDaysOf(call: Call, { _id, specialtyModule }: Department): number {
  const settings = call.table('ehr:department-settings').get(_id);
  const isArt = specialtyModule === 'hiv_care';
  return Number((isArt ? settings?.artLtfuDays : settings?.defaulterDays) ?? (isArt ? 28 : 7));
}

/** Somebody is late for one visit, or did not come to the last, though they may be expected today for another. */
export const isLate = (call: Call, enrolment: Enrolment, today: string): boolean =>
  notCome(call, enrolment, today).length > 0;

/** How many treatments somebody waits for, or is having. */
export const openTreatments = (call: Call, enrolmentId: string): number =>
  call
    .table<{ enrolmentId: string; status: string }>('enrolment-plans')
    .by('enrolmentId', enrolmentId)
    .filter(({ status }) => ['recommended', 'scheduled', 'in_progress'].includes(status)).length;

const nextDue = (call: Call, { _id }: Enrolment) => openFollowUps(call, _id)[0]?.dueAt;

/** Those who live and are looked after now; who has died misses no visit. */
export const activeIn = (call: Call, departmentId: string): Enrolment[] =>
  enrolmentsOf(call)
    .by('departmentId', departmentId)
    .filter(each => statusNow(each, call.table<Patient>('patients').get(each.patientId)) === 'active');

const lastVisit = (call: Call, { patientId, facilityId }: Enrolment) =>
  call
    .table<Encounter>('encounters')
    .by('patientId', patientId)
    .filter(each => each.facilityId === facilityId)
    .map(each => each.startedAt)
    .sort()
    .at(-1);

/** What tells twins apart who have no names yet. */
export const ofSeveral = (patient: Patient | undefined): Fields =>
  Number(patient?.numberOfBirths) > 1
    ? {
        birthOrderInSet: patient?.birthOrderInSet,
        numberOfBirths: patient?.numberOfBirths,
        bornAt: patient?.bornAt,
      }
    : {};

/** An enrolment with who it is, where they are, and what comes next. */
export function shownEnrolment(call: Call, row: Enrolment): Fields {
  const patient = call.table<Patient>('patients').get(row.patientId);
  const staff = call.table<StaffMember>('staff');
  const present = presentEncounter(call, row.patientId, row.facilityId);
  const encounter = present && visitAsRead(call, present);
  // Of somebody at home the care team says who looks after them.
  const carer = encounter ?? presentTeam(call, row.patientId).find(({ role }) => role === 'primary');
  const doctor = staff.first('userId', carer?.doctorId ?? '');
  return {
    ...row,
    id: row._id,
    confidential: call.table<Department>('ehr:departments').get(row.departmentId)?.confidential,
    status: statusNow(row, patient),
    firstName: patient?.firstName,
    lastName: patient?.lastName,
    displayName: patient?.fullName,
    ...ofSeveral(patient),
    mrn: patient?.mrn,
    veltoId: patient?.veltoId,
    nationalId: patient?.nationalId,
    phone: patient?.phoneNumber && [patient.phoneCountryCode, patient.phoneNumber].filter(Boolean).join(' '),
    gender: patient?.gender,
    dateOfBirth: patient?.dateOfBirth,
    dateOfBirthEstimated: patient?.dateOfBirthEstimated,
    isDeceased: patient?.isDeceased,
    condition: patient?.condition,
    assignedOfficerName: staff.first('userId', row.assignedOfficerId ?? '')?.name,
    riskLevel: riskLevelOf(call, row._id),
    nextDueAt: nextDue(call, row),
    // Nobody has planned another one since: the list says why they stand there.
    missedAt: notCome(call, row, midnightOf(call)).find(({ status }) => status === 'missed')?.dueAt,
    encounterType: encounter?.type,
    encounterStatus: encounter?.status,
    triage: encounter?.type === 'ED' ? encounter.priority : undefined,
    ward: encounter?.ward ?? encounter?.department,
    primaryDiagnosis:
      encounter?.diagnosis || readableIllnesses(call, patient?.chronicConditions ?? '') || undefined,
    doctorId: carer?.doctorId,
    doctorName: encounter?.doctorName ?? doctor?.name,
    inDepartmentClinician: doctor ? doctor.departmentId === row.departmentId : undefined,
    lastSeenAt: lastSeenOf(call, row),
    lastVisitAt: lastVisit(call, row) ?? row.lastSeenAt,
    admission:
      encounter?.bedId && encounter.type === 'IPD'
        ? { ward: encounter.ward, bed: encounter.bedNumber, since: encounter.startedAt }
        : undefined,
  };
}

/**
 * What is dangerous of somebody enrolled, whatever was said of them this morning; nothing is known of who is not here.
 * Who was measured in a clinic an hour ago, or thinks of suicide at home, is in danger without a visit, too.
 */
export function dangersOfEnrolled(call: Call, row: Enrolment, patient: Patient & Row): string[] | undefined {
  const isConcerned =
    stayWithCare(call, row.patientId, row.facilityId) !== undefined ||
    riskLevelOf(call, row._id) === 'critical' ||
    bedsideAlarmsOf(call, patient).length > 0 ||
    malnutritionDanger(call, patient) !== undefined;
  return isConcerned ? dangersOf(call, patient) : undefined;
}

const yearsOf = (born: string) => (Date.now() - Date.parse(born)) / 31_556_952_000;

function isOfAge(band: string, patient?: Patient): boolean {
  const [from = 0, to = Number.POSITIVE_INFINITY] = band.replace('+', '').split('-').map(Number);
  const years = Math.floor(yearsOf(patient?.dateOfBirth ?? ''));
  return years >= from && years <= to;
}

type Test = (row: Enrolment, patient?: Patient & Row) => boolean;

const SORTS: Record<string, (call: Call, row: Enrolment, patient?: Patient) => string | undefined> = {
  patient: (_call, _row, patient) => patient?.fullName.toLowerCase(),
  deptRegNo: (_call, row) => row.deptRegNo,
  enrolledAt: (_call, row) => row.enrolledAt,
  // What nobody has planned or judged comes last.
  nextDueAt: (call, row) => nextDue(call, row) ?? '~',
  riskLevel: (call, row) =>
    String(9 - ['low', 'moderate', 'high', 'critical'].indexOf(riskLevelOf(call, row._id) ?? '')),
  lastVisitAt: lastVisit,
};

/** The tests that a query asks for, the cheap ones first. */
function testsOf(call: Call): Test[] {
  const { query } = call;
  const { status = 'active', source, officerId, from, gender, ageBand } = query;
  const typed = query.q ?? query.search;
  const [today, tomorrow] = [midnightOf(call), midnightOf(call, 1)];
  const seenFrom = query.lastVisitFrom && startOfDay(query.lastVisitFrom, query.tz);
  const seenTo = query.lastVisitTo && startOfDay(query.lastVisitTo, query.tz, 1);
  // Who is late for one visit may be expected today for another.
  const due: Record<string, (open: readonly FollowUp[]) => boolean> = {
    due: open => open.some(({ dueAt }) => dueAt >= today && dueAt < tomorrow),
    none: open => open.length === 0,
  };
  const tests: (Test | false | '' | undefined)[] = [
    status !== 'all' && ((row, patient) => statusNow(row, patient) === status),
    source && (row => row.sourceType === source),
    officerId && (row => row.assignedOfficerId === officerId),
    from && (row => row.enrolledAt >= from),
    gender && ((_row, patient) => patient?.gender === gender),
    ageBand && ((_row, patient) => isOfAge(ageBand, patient)),
    typed &&
      ((row, patient) =>
        holdsTyped(
          [row.deptRegNo, patient?.fullName, patient?.mrn, patient?.nationalId, patient?.veltoId].join(' '),
          typed,
        )),
    query.risk && (row => query.risk!.split(',').includes(riskLevelOf(call, row._id) ?? '')),
    query.followUp === 'overdue' && (row => isLate(call, row, today)),
    query.followUp && (row => due[query.followUp!]?.(openFollowUps(call, row._id)) ?? true),
    query.treatment === 'pending' && (row => openTreatments(call, row._id) > 0),
    query.admitted === 'true' &&
      (row => presentEncounter(call, row.patientId, row.facilityId)?.type === 'IPD'),
    query.careNurseId && (row => nurseOf(call, row.patientId, row.facilityId).includes(query.careNurseId!)),
    (seenFrom || seenTo) &&
      (row => {
        const seen = lastVisit(call, row) ?? '';
        return seen !== '' && (!seenFrom || seen >= seenFrom) && (!seenTo || seen < seenTo);
      }),
  ];
  return tests.filter(test => typeof test === 'function');
}

/** A department's patients as a query asks for them: the latest enrolled first, of those at risk the most endangered. */
export function selectEnrolments(call: Call, departmentId: string): Enrolment[] {
  const patients = call.table<Patient>('patients');
  const tests = testsOf(call);
  const rows = enrolmentsOf(call)
    .by('departmentId', departmentId)
    .filter(row => {
      const patient = patients.get(row.patientId);
      return tests.every(test => test(row, patient));
    });
  const sortBy = call.query.sortBy ?? (call.query.risk && 'riskLevel');
  const { sortOrder = sortBy ? 'asc' : 'desc' } = call.query;
  const keyOf = SORTS[sortBy ?? ''] ?? SORTS.enrolledAt!;
  const keyed = rows.map(row => ({ row, key: keyOf(call, row, patients.get(row.patientId)) ?? '' }));
  keyed.sort((a, b) => (a.key < b.key ? -1 : a.key > b.key ? 1 : 0));
  if (sortOrder === 'desc') keyed.reverse();
  return keyed.map(({ row }) => row);
}

export function enrolmentAsked(call: Call): Enrolment {
  const { enrolment: id } = call.params as { enrolment?: string };
  const row = enrolmentsOf(call).get(id);
  return row?.departmentId === departmentAsked(call)._id
    ? row
    : refuse(404, 'This patient is not enrolled here');
}

const AGAIN_AFTER = 10 * 60_000;

interface Activity {
  departmentId: string;
  userId: string;
  action: string;
  patientId?: string;
  tab?: string;
  createdAt: string;
  [more: string]: unknown;
}

/** Writes down who did what with whose record; a screen that looks again by itself opens nothing anew. */
export function noteActivity(
  call: Call,
  departmentId: string,
  done: { action: string; resource: string; tab?: string; enrolment?: Enrolment; metadata?: Fields },
): void {
  const { enrolment, ...fields } = done;
  const table = call.table<Activity>('department-activity');
  const since = new Date(Date.now() - AGAIN_AFTER).toISOString();
  const isKnown =
    done.action === 'view' &&
    table
      .by('patientId', enrolment?.patientId)
      .some(
        each =>
          each.departmentId === departmentId &&
          each.userId === call.user._id &&
          each.action === 'view' &&
          each.createdAt > since,
      );
  if (isKnown) return;
  table.add({
    ...fields,
    departmentId,
    module: 'department',
    userId: call.user._id,
    patientId: enrolment?.patientId,
    enrolmentId: enrolment?._id,
    supportView: Boolean(call.query.supportFacilityId) || undefined,
    ipAddress: '127.0.0.1',
  });
}
