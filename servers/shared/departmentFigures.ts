import { refuse } from '../kit/answers';
import { dateTest, startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import { isSameName } from '../kit/searchText';
import type { Fields, Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import type { Department, Ward } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import { presentStays } from './census';
import { leadersOf } from './departmentAccess';
import { CATALOGUE } from './departmentCatalogue';
import { enrolmentsOf, statusNow } from './enrolments';
import { resumeFormsOf, suspendFormsOf } from './formWindDowns';
import { notify } from './notifications';
import { mean } from './reports/days';

/** Somebody who works in a department besides their own. */
export interface DepartmentMemberRow {
  departmentId: string;
  userId: string;
  status: string;
  [more: string]: unknown;
}

export const departmentsHere = (call: Call): (Department & Row)[] =>
  call.table<Department>('departments').by('facilityId', call.facilityId);

/** By its name, however somebody has typed it, or by the usual one, where this hospital calls it otherwise. */
export function departmentNamed(call: Call, name: unknown): (Department & Row) | undefined {
  const here = departmentsHere(call);
  const usual = CATALOGUE.find(each => isSameName(each.name, name));
  return (
    here.find(each => isSameName(each.name, name)) ??
    (usual && here.find(({ templateCode }) => templateCode === usual.code))
  );
}

/** Forms say "General" where nobody has chosen: then it is the department of the visit, else that of its doctor. */
export function departmentOfVisit(
  call: Call,
  told: unknown,
  { departmentId, department, doctorId }: Partial<Encounter>,
): Pick<Encounter, 'departmentId' | 'department'> {
  const named = departmentNamed(call, told);
  if (!named && departmentId && department) return { departmentId, department };
  const doctor = call.table<StaffMember>('staff').first('userId', doctorId);
  const found =
    named ??
    departmentsHere(call).find(({ _id }) => _id === doctor?.departmentId) ??
    departmentNamed(call, 'Outpatients');
  return { departmentId: found?._id ?? '', department: found?.name ?? String(told ?? '') };
}

/** Switched off: it takes nobody, and stands in no list but its own. */
export const isSwitchedOff = ({ status, state }: Fields): boolean =>
  status !== 'active' || ['disabled', 'locked_off'].includes(String(state));

/** Everybody who works in a department: those whose own it is, and those who were let in. */
export function staffOfDepartment(call: Call, departmentId: string): (StaffMember & Row)[] {
  const staff = call.table<StaffMember>('staff');
  const members = call
    .table<DepartmentMemberRow>('department-members')
    .by('departmentId', departmentId)
    .filter(({ status }) => status !== 'removed')
    .flatMap(({ userId }) => staff.first('userId', userId) ?? []);
  return [
    ...new Map(
      [...staff.by('departmentId', departmentId), ...members].map(each => [each._id, each]),
    ).values(),
  ];
}

const isOpen = ({ status }: Appointment) =>
  ['scheduled', 'confirmed', 'checked_in', 'in_progress'].includes(status);

/** What still depends on a department: who lies there, and who is booked. */
export function openWork(call: Call, departmentId: string) {
  const today = startOfDay(todayOf(call), call.query.tz);
  // Whoever lies in beds that no other department answers for depends on it too.
  const own = wardsOfDepartment(call, departmentId).filter(ward => ward.departmentIds.length === 1);
  const wards = new Set(own.map(({ _id }) => _id));
  return {
    stays: presentStays(call).filter(
      stay => stay.type === 'IPD' && (stay.departmentId === departmentId || wards.has(stay.wardId ?? '')),
    ),
    appointments: call
      .table<Appointment>('appointments')
      .by('departmentId', departmentId)
      .filter(each => isOpen(each) && each.scheduledDate >= today),
  };
}

const UNANSWERED = ['sent', 'pending', 'received', 'seen', 'delegated', 'info_requested', 'under_review'];

/** Who would be forgotten with a department though nobody lies there or is booked: its patients, and who was sent to it. */
export function waitingWork(call: Call, departmentId: string): { count: number; label: string }[] {
  const patients = call.table<Patient>('patients');
  const isWaiting = (each: Fields) => UNANSWERED.includes(String(each.status ?? 'pending'));
  const count = (table: string, field: string) =>
    call.table(table).by(field, departmentId).filter(isWaiting).length;
  const own = enrolmentsOf(call)
    .by('departmentId', departmentId)
    .filter(each => statusNow(each, patients.get(each.patientId)) === 'active');
  return [
    { count: own.length, label: 'active patients' },
    { count: count('referrals', 'referredToDepartmentId'), label: 'unanswered referrals' },
    { count: count('consultation-requests', 'departmentId'), label: 'unanswered consultation requests' },
  ].filter(each => each.count > 0);
}

export const wardsOfDepartment = (call: Call, departmentId: string): (Ward & Row)[] =>
  call
    .table<Ward>('wards')
    .by('departmentIds', departmentId)
    .filter(ward => ward.facilityId === call.facilityId && ward.isActive);

const nameOf = (call: Call, key: '_id' | 'userId', id: unknown) =>
  id ? call.table<StaffMember>('staff').first(key, id)?.name : undefined;

/**
 * Who is with which department now: whoever lies in a bed with those that the ward serves, whoever is up with the one that
 * sees them.
 */
export function presentIn(call: Call): (departmentId: string) => Set<string> {
  const wards = call.table<Ward>('wards');
  const present = new Map<string, Set<string>>();
  for (const stay of presentStays(call)) {
    const served = stay.bedId ? (wards.get(stay.wardId)?.departmentIds ?? []) : [];
    for (const id of served.length > 0 ? served : [stay.departmentId])
      present.set(id, (present.get(id) ?? new Set()).add(stay.patientId));
  }
  return departmentId => present.get(departmentId) ?? new Set();
}

/** Minutes until somebody was treated, of those who have waited: from the door in an emergency, else from their check-in. */
const minutesWaited = (visits: readonly Encounter[], booked: readonly Appointment[]): number[] =>
  [
    ...visits.map(each => [each.startedAt, each.treatmentStartedAt]),
    ...booked.map(each => [each.checkedInAt, each.startedAt]),
  ]
    .map(([from, to]) => (Date.parse(String(to)) - Date.parse(String(from))) / 60_000)
    .filter(minutes => minutes >= 0);

/** Departments with how much they have to do, as the administrators' page lists them. */
export function withFigures(call: Call, departments: readonly (Department & Row)[]): Fields[] {
  const isToday = dateTest({ date: todayOf(call), tz: call.query.tz ?? 'UTC' })!;
  const presentHere = presentIn(call);
  const stays = presentStays(call);
  const beds = call.table<{ wardId: string; isActive?: boolean }>('beds');
  return departments.map(department => {
    const booked = call
      .table<Appointment>('appointments')
      .by('departmentId', department._id)
      .filter(each => isToday(each.scheduledDate) && each.status !== 'cancelled');
    const wards = wardsOfDepartment(call, department._id).map(({ _id }) => _id);
    const capacity = wards.reduce(
      (sum, ward) => sum + beds.by('wardId', ward).filter(bed => bed.isActive !== false).length,
      0,
    );
    const emergencies = call
      .table<Encounter>('encounters')
      .by('departmentId', department._id)
      .filter(each => each.type === 'ED' && isToday(each.startedAt));
    const waited = mean(minutesWaited(emergencies, booked));
    // Whoever lies in its beds, also those of another department.
    const occupied = stays.filter(stay => stay.bedId && wards.includes(stay.wardId ?? '')).length;
    return {
      ...department,
      headOfDepartmentName: nameOf(call, 'userId', department.headOfDepartmentId),
      headDoctorName: nameOf(call, '_id', department.headDoctorId),
      staffCount: staffOfDepartment(call, department._id).length,
      patientsToday: new Set([...presentHere(department._id), ...booked.map(each => each.patientId)]).size,
      ...(capacity > 0 && {
        bedOccupancy: { occupied, capacity },
      }),
      ...(waited !== null && { avgWaitTimeMinutes: waited }),
    };
  });
}

/** A department that is switched off takes nobody, one that is read-only only those whom it has already. */
export function needOpenDepartment(call: Call, departmentId: unknown, patientId?: unknown): void {
  const department = call.table<Department>('departments').get(departmentId);
  if (!department) return;
  if (isSwitchedOff(department))
    refuse(422, `${department.name} is switched off`, { code: 'DEPARTMENT_DISABLED' });
  if (!takesPatient(call, department, patientId))
    refuse(422, `${department.name} takes no new patients`, { code: 'DEPARTMENT_READ_ONLY' });
}

/** Whether a department looks after somebody from now on: one that only reads keeps those whom it has. */
export function takesPatient(call: Call, department: Department & Row, patientId: unknown): boolean {
  if (isSwitchedOff(department)) return false;
  const isKnown = call
    .table<{ departmentId: string; status: string; patientId: string }>('department-enrolments')
    .by('departmentId', department._id)
    .some(each => each.patientId === patientId && each.status === 'active');
  return department.state !== 'read_only' || isKnown;
}

/** Switches a department, and remembers who did it and why. */
export function switchDepartment(
  call: Call,
  department: Department & Row,
  state: string,
  reason: string,
  changedByLabel = `${call.user.firstName} ${call.user.lastName}`,
) {
  call.table('department-changes').add({
    departmentId: department._id,
    departmentName: department.name,
    facilityId: call.facilityId,
    fromState: department.state,
    toState: state,
    changedAt: new Date().toISOString(),
    changedByLabel,
    reason,
  });
  // Buttons vanish from their screens: whoever runs it has to know why.
  for (const userId of state === department.state ? [] : leadersOf(call, department))
    notify(call, userId, {
      title: `${department.name} is ${{ read_only: 'read-only', disabled: 'switched off' }[state] ?? 'open again'}`,
      message: reason,
      type: 'department',
      data: { departmentId: department._id },
    });
  if (state === 'disabled') suspendFormsOf(call, department, 'disabled');
  else if (state === 'enabled') resumeFormsOf(call, department);
  return call.table<Department>('departments').update(department._id, {
    state,
    stateReason: reason,
    status: state === 'disabled' ? 'inactive' : 'active',
  });
}
