import { counted } from '#core/display/counts';
import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { dayThere, todayOf, zoneOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';
import type { Leave } from '../sample/leave';
import type { Department } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import type { CareAssignment } from './careTeam';
import { postmortemsOf } from './deaths';
import { headsOf } from './departmentAccess';
import { type DepartmentMemberRow, departmentsHere } from './departmentFigures';
import { enrolmentsOf } from './enrolments';
import { administratorsOf, type Notification, notify, peopleWith } from './notifications';
import { CLOSED, casesOf } from './referrals/cases';
import { needPerson, tellManagers } from './roster/book';
import { freeForAbsence } from './roster/cover';
import { currentShift, hospitalClock } from './roster/hospitalClock';
import { addDays, shortDay, shortDays } from './roster/times';
import { isOnLeave, staffNamed } from './staffPerson';
import { leaveOperations } from './theatre';

interface Cover {
  nurseId: string;
  wardId: string;
  bedIds: readonly string[];
  shiftDate: string;
  shiftType: string;
  facilityId: string;
  endedAt?: string;
}
interface Task {
  assigneeId?: string | null;
  assigneeName?: string | null;
  facilityId?: string;
  status: string;
}
interface Consultation {
  consultantId?: string;
  consultantName?: string;
  requestingDoctorId?: string;
  departmentId?: string;
  departmentName?: string;
  patientId?: string;
  patientName?: string;
  urgency?: string;
  facilityId?: string;
  status: string;
}
interface Handover {
  handoverTo: string;
  handoverFrom: string;
  patientName?: string;
  facilityId?: string;
  status: string;
}
type Person = StaffMember & { _id: string };

const ENDED = ['completed', 'cancelled', 'skipped', 'noted'];
const isOf =
  ({ facilityId }: Call) =>
  (row: { facilityId?: string }) =>
    !row.facilityId || row.facilityId === facilityId;

/** Whoever handed over believes that somebody cares for the patient now: they have to hand over again. */
function returnHandovers(call: Call, { userId, name }: Person): void {
  const handovers = call.table<Handover>('handover');
  const left = new Map<string, string[]>();
  for (const each of handovers.by('handoverTo', userId).filter(isOf(call))) {
    if (each.status !== 'pending') continue;
    handovers.update(each._id, { status: 'returned' });
    left.set(each.handoverFrom, [...(left.get(each.handoverFrom) ?? []), each.patientName ?? 'a patient']);
  }
  for (const [sender, patients] of left)
    notify(call, sender, {
      title: 'Hand over again',
      message: `${name} is not here to take over ${patients.join(', ')}. Hand over to somebody else.`,
      type: 'task',
      priority: 'urgent',
    });
}

/** What a nurse covers from the shift on that runs now; the night that runs now began yesterday. */
const coverOf = (call: Call, { _id, userId }: Person): (Cover & Row)[] => {
  const { shiftDate } = currentShift(call);
  const cover = call.table<Cover>('nurse-ward-assignments');
  return [_id, userId]
    .flatMap(id => cover.by('nurseId', id))
    .filter(isOf(call))
    .filter(each => !each.endedAt && each.shiftDate >= shiftDate);
};

/** "12 beds" of the shift that runs now; empty where there are none. */
function bedsNow(call: Call, cover: readonly Cover[]): string {
  const { shiftDate, shiftType } = currentShift(call);
  const now = cover.filter(each => each.shiftDate === shiftDate && each.shiftType === shiftType);
  const count = new Set(now.flatMap(({ bedIds }) => bedIds)).size;
  return count === 0 ? '' : count === 1 ? '1 bed' : `${count} beds`;
}

/** The rest of a shift that has begun is no open shift: nobody would look for these patients' nurse. */
function tellOfBedsLeft(call: Call, { name }: Person, left: readonly Cover[]): void {
  const beds = bedsNow(call, left);
  if (beds)
    tellManagers(
      call,
      'Beds without a nurse now',
      `${name} had ${beds} in this shift. Give them to somebody under Ward Staffing.`,
      'beds',
    );
}

/** Beds and shifts at this hospital, which only a nurse can have. */
export function leaveBeds(call: Call, person: Person): void {
  const held = coverOf(call, person);
  // First of all: the beds stay with the shift, and whoever takes it takes them.
  freeForAbsence(call, needPerson(call, person._id), {
    startDate: currentShift(call).shiftDate,
    endDate: '9999-12-31',
    facilityId: call.facilityId,
  });
  const cover = call.table<Cover>('nurse-ward-assignments');
  for (const { _id } of held)
    if (!cover.need(_id).endedAt) cover.update(_id, { endedAt: new Date().toISOString() });
  tellOfBedsLeft(call, person, held);
  returnHandovers(call, person);
}

/** Whoever is at work keeps the shift, also when they fall ill in it: their beds would seem to be covered. */
function tellOfBeds(call: Call, person: Person, { startDate, endDate }: Days): void {
  const { shiftDate } = currentShift(call);
  const isNow = startDate.slice(0, 10) <= todayOf(hospitalClock(call)) && endDate.slice(0, 10) >= shiftDate;
  const beds = isNow && bedsNow(call, coverOf(call, person));
  if (beds)
    tellManagers(
      call,
      'Somebody on leave has beds now',
      `${person.name} is at work, with ${beds}. Give them to somebody under Ward Staffing as soon as ${person.name} goes.`,
      'beds',
    );
}

const NOT_BEGUN = ['', 'scheduled', 'confirmed', 'pending', 'checked_in'];

const isNotBegun = ({ status }: Appointment) =>
  NOT_BEGUN.includes(
    String(status ?? '')
      .toLowerCase()
      .replace(/[\s-]+/g, '_'),
  );

interface Days {
  startDate: string;
  endDate: string;
}

const daysOf = (call: Call, booked: readonly Appointment[]): string[] =>
  booked.map(({ scheduledDate }) => dayThere(hospitalClock(call), scheduledDate)).sort();

/** "4 Jan (2), 7 Jan (1)": the desk opens its appointments day by day. */
const dayByDay = (days: readonly string[]): string =>
  [...new Set(days)].map(day => `${shortDay(day)} (${days.filter(each => each === day).length})`).join(', ');

/** The desk has to find another doctor, or another day, for those who are booked on days of leave. */
function tellDesk(call: Call, { userId, name }: Person, { startDate, endDate }: Days): void {
  const booked = call.table<Appointment>('appointments').by('providerId', userId).filter(isOf(call));
  // Of days that have gone nobody comes any more.
  const from = [startDate.slice(0, 10), todayOf(hospitalClock(call))].sort().at(-1)!;
  const days = daysOf(call, booked.filter(isNotBegun)).filter(
    day => day >= from && day <= endDate.slice(0, 10),
  );
  if (days.length === 0) return;
  for (const id of peopleWith(call, 'receptionist'))
    notify(call, id, {
      title: 'Appointments need another doctor',
      message: `${name} is away. Appointments on ${dayByDay(days)}.`,
      type: 'appointment',
      asks: true,
    });
}

const awayText = ({ name }: Person, days: Days): string => `${name} is away: ${shortDays(days)}.`;

/** Who finds another doctor for the patients whom somebody has in the hospital now, and for how many. */
function patientsLeft(call: Call, { userId: doctorId }: Person): Map<string, number> {
  const patients = new Map<string, number>();
  for (const stay of call.table<Encounter>('encounters').by('doctorId', doctorId).filter(isOf(call))) {
    if (stay.status !== 'active') continue;
    const head = call.table<Department>('departments').get(stay.departmentId)?.headOfDepartmentId;
    const isThere = head && head !== doctorId && !isOnLeave(call, head);
    const told = isThere ? [String(head)] : administratorsOf(call);
    for (const userId of told) patients.set(userId, (patients.get(userId) ?? 0) + 1);
  }
  return patients;
}

const tellOfCount = (call: Call, userId: string, away: string, count: number) =>
  notify(call, userId, {
    title: 'Patients need another doctor',
    message: `${away} ${count === 1 ? '1 patient is' : `${count} patients are`} in their care now.`,
    type: 'task',
  });

/** Their patients would go on waiting for a doctor who does not come. Who lies here by then, nobody knows weeks before. */
function tellOfPatients(call: Call, person: Person, days: Days): void {
  if (days.startDate.slice(0, 10) > addDays(todayOf(hospitalClock(call)), 7)) return;
  for (const [userId, count] of patientsLeft(call, person))
    tellOfCount(call, userId, awayText(person, days), count);
}

/** Leave that was granted weeks ago and has begun after `since`: whoever reads their news now hears of its patients. */
export function tellOfLeaveBegun(call: Call, since: string): void {
  const today = todayOf(hospitalClock(call));
  const { _id } = call.user;
  const begun = call
    .table<Leave>('leave-requests')
    .all()
    .filter(isOf(call))
    .filter(({ status, startDate }) => status.startsWith('approved') && startDate.slice(0, 10) > since)
    .filter(({ startDate, endDate }) => startDate.slice(0, 10) <= today && endDate.slice(0, 10) >= today);
  for (const leave of begun) {
    const person = staffNamed(call, leave.staffId);
    const count = person && patientsLeft(call, person).get(_id);
    if (!count) continue;
    const away = awayText(person, leave);
    const known = call.table<Notification>('notifications').by('recipientUserId', _id);
    if (!known.some(({ message }) => message.startsWith(away))) tellOfCount(call, _id, away, count);
  }
}

/** Whoever asked believes that somebody comes. */
function tellOfConsultations(call: Call, person: Person, days: Days): void {
  const accepted = call
    .table<Consultation>('consultation-requests')
    .by('consultantId', person.userId)
    .filter(isOf(call))
    .filter(({ status }) => status === 'accepted');
  for (const each of accepted) {
    const heads = headsOf(call, call.table<Department>('departments').get(each.departmentId));
    const told = new Set([each.requestingDoctorId, ...heads].filter(id => id && id !== person.userId));
    for (const userId of told)
      notify(call, String(userId), {
        title: 'Consultation may need another doctor',
        message: `${each.departmentName}: ${each.patientName ?? 'a patient'}. ${awayText(person, days)}`,
        type: 'consultation',
        priority: ['emergency', 'urgent'].includes(String(each.urgency)) ? 'urgent' : 'normal',
        patientId: each.patientId,
        consultationId: each._id,
      });
  }
}

const autopsiesWith = (call: Call, { userId }: Person) =>
  postmortemsOf(call)
    .by('assignedDoctorId', userId)
    .filter(isOf(call))
    .filter(({ status }) => ['assigned', 'in_progress'].includes(status));

function tellOfAutopsy(call: Call, _id: string, message: string): void {
  for (const admin of administratorsOf(call))
    notify(call, admin, {
      title: 'Autopsy needs another doctor',
      message,
      type: 'task',
      data: { subtype: 'postmortem_left', postmortemId: _id },
      relatedEntityType: 'Postmortem',
      relatedEntityId: _id,
    });
}

/**
 * Whoever waits for somebody hears that they will be away. Patients, consultations and autopsies stay with them until a
 * colleague takes over: leave can be taken back.
 */
function tellOfLeave(call: Call, person: Person, days: Days): void {
  tellDesk(call, person, days);
  tellOfBeds(call, person, days);
  // Recorded afterwards.
  if (days.endDate.slice(0, 10) < todayOf(hospitalClock(call))) return;
  tellOfPatients(call, person, days);
  tellOfConsultations(call, person, days);
  for (const { _id, caseNumber } of autopsiesWith(call, person))
    tellOfAutopsy(call, _id, `Case ${caseNumber}: ${awayText(person, days)}`);
}

/** Whoever is away has no shifts and no beds, and others have to take them; of some shifts alone only these are freed. */
export function goOnLeave(
  call: Call,
  person: Person,
  absence: Parameters<typeof freeForAbsence>[2],
): { slotsVacated: number } {
  const held = coverOf(call, person);
  const freed = freeForAbsence(call, needPerson(call, person._id), absence);
  const cover = call.table<Cover>('nurse-ward-assignments');
  tellOfBedsLeft(
    call,
    person,
    held.filter(({ _id }) => cover.need(_id).endedAt),
  );
  if (!absence.shiftDefinitionIds?.length) tellOfLeave(call, person, absence);
  return freed;
}

/** Back to the department: the desk finds another doctor before the patients come. */
function leaveAppointments(call: Call, { userId, name }: Person): void {
  const appointments = call.table<Appointment>('appointments');
  const there = hospitalClock(call);
  const from = startOfDay(todayOf(there), zoneOf(there));
  const isToCome = (each: Appointment & Row) => isNotBegun(each) && each.scheduledDate >= from;
  const left = appointments.by('providerId', userId).filter(isOf(call)).filter(isToCome);
  for (const { _id } of left)
    appointments.update(_id, { providerId: '', doctorId: '', doctorName: '', providerScheduleId: undefined });
  if (left.length === 0) return;
  const count = counted(left.length, 'appointment needs', 'appointments need');
  for (const id of peopleWith(call, 'receptionist'))
    notify(call, id, {
      title: 'Appointments without a doctor',
      message: `${count} another doctor: ${name} does not see patients here any more. Appointments on ${dayByDay(daysOf(call, left))}.`,
      type: 'appointment',
      asks: true,
    });
}

/** Alerts about a patient go to the responsible doctor: nobody reads them any more. */
export function leavePatients(call: Call, person: Person): void {
  const { userId } = person;
  leaveAppointments(call, person);
  const stays = call.table<Encounter>('encounters');
  for (const stay of stays.by('doctorId', userId).filter(isOf(call)))
    if (stay.status === 'active') stays.update(stay._id, { doctorId: '', doctorName: '' });
  // Intensive care then turns to the doctor of the stay again.
  for (const stay of stays.by('icuDoctorId', userId).filter(isOf(call)))
    if (stay.status === 'active') stays.update(stay._id, { icuDoctorId: undefined });
  const team = call.table<CareAssignment>('care-assignments');
  for (const each of team.by('doctorId', userId).filter(isOf(call)))
    if (!each.unassignedAt)
      team.update(each._id, { unassignedAt: new Date().toISOString(), reason: 'Left the hospital' });
}

/** Who runs a department hears of what is asked of it; without anybody the administrators do. */
function leaveDepartments(call: Call, { _id, userId }: Person): void {
  const members = call.table<DepartmentMemberRow>('department-members');
  for (const { _id: departmentId, headOfDepartmentId, headDoctorId } of departmentsHere(call)) {
    for (const each of members.by('departmentId', departmentId))
      if (each.userId === userId) members.remove(each._id);
    const changes = {
      ...(headOfDepartmentId === userId && { headOfDepartmentId: '' }),
      ...(headDoctorId === _id && { headDoctorId: '' }),
    };
    if (Object.keys(changes).length > 0) call.table('departments').update(departmentId, changes);
  }
}

/** What somebody had taken on and not ended waits for a colleague again. */
function leaveRequests(call: Call, { userId }: Person): void {
  for (const each of casesOf(call).by('assignedToUserId', userId))
    if (each.referredToFacility === call.facilityId && !CLOSED.includes(each.status))
      casesOf(call).update(each._id, {
        assignedToUserId: undefined,
        assigneeName: undefined,
        ...(each.status === 'delegated' && { status: 'received' }),
      });
  const consultations = call.table<Consultation>('consultation-requests');
  for (const each of consultations.by('consultantId', userId).filter(isOf(call)))
    if (each.status === 'accepted')
      consultations.update(each._id, {
        status: 'pending',
        consultantId: undefined,
        consultantName: undefined,
      });
}

/**
 * Body and certificate wait for the findings. The case still knows who had it: whoever gets it next takes over their task, and
 * what they had written.
 */
function leaveAutopsies(call: Call, person: Person): void {
  for (const { _id, caseNumber } of autopsiesWith(call, person)) {
    postmortemsOf(call).update(_id, { status: 'pending' });
    tellOfAutopsy(call, _id, `Case ${caseNumber}: ${person.name} does not work here any more.`);
  }
}

/**
 * Whoever goes leaves their patients, beds, tasks and coming shifts to nobody, and there they are seen: under their name
 * everybody would think that somebody cares for them. What they do at another hospital stays.
 */
export function leaveWork(call: Call, person: Person): void {
  leaveBeds(call, person);
  leavePatients(call, person);
  leaveOperations(call, person.userId);
  leaveDepartments(call, person);
  leaveRequests(call, person);
  leaveAutopsies(call, person);
  for (const each of enrolmentsOf(call).by('assignedOfficerId', person.userId).filter(isOf(call)))
    if (each.status === 'active') enrolmentsOf(call).update(each._id, { assignedOfficerId: null });
  const tasks = call.table<Task>('clinical-tasks');
  for (const id of [person._id, person.userId])
    for (const each of tasks.by('assigneeId', id).filter(isOf(call)))
      if (!ENDED.includes(each.status)) tasks.update(each._id, { assigneeId: null, assigneeName: null });
}
