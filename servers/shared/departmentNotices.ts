import { addDays, formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, hourOf, todayOf, zoneOf } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import { accessIn, headsOf, leadersOf, type Member, membersOf } from './departmentAccess';
import { endIdleDepartments, remindPatients } from './departmentDay';
import { activeIn, defaulterDaysOf, notCome, openFollowUps } from './departmentPatients';
import type { Enrolment } from './enrolments';
import { tellOfLeaveBegun } from './leaveWork';
import { notify } from './notifications';
import { hospitalClock } from './roster/hospitalClock';

const ACCESS_ENDS = 3;

/** "Anna Vagi, Ben Kila and 4 more" */
function namesOf(call: Call, rows: readonly Enrolment[]): string {
  const names = rows.map(row => call.table<Patient>('ehr:patients').get(row.patientId)?.fullName);
  return names.length > 3 ? `${names.slice(0, 2).join(', ')} and ${names.length - 2} more` : names.join(', ');
}

function tellOfPatients(call: Call, department: Department, since: string): void {
  const { user } = call;
  // Whoever has left the department may still stand beside some of its patients.
  if (accessIn(call, department).tabs.followup === 'none') return;
  const answers = headsOf(call, department).includes(user._id);
  const all = activeIn(call, department._id);
  const own = all.filter(({ assignedOfficerId }) =>
    assignedOfficerId ? assignedOfficerId === user._id : answers,
  );
  const today = todayOf(call);
  const tomorrow = addDays(today, 1);
  const expected = all.filter(row =>
    openFollowUps(call, row._id).some(
      ({ dueAt, officerId }) =>
        // A review may be booked with a colleague of the case officer.
        [row.assignedOfficerId, officerId].includes(user._id) && dayThere(call, dueAt) === tomorrow,
    ),
  );
  // From the first day on which they count as missed; whoever was away reads of all the days between.
  const days = defaulterDaysOf(call, department) + 1;
  const [from, to] = [addDays(since, -days), addDays(today, -days)];
  const missed = own.filter(row =>
    notCome(call, row, new Date().toISOString()).some(({ dueAt }) => {
      const day = dayThere(call, dueAt);
      return day > from && day <= to;
    }),
  );
  const tell = (title: string, rows: readonly Enrolment[]) => {
    if (rows.length > 0)
      notify(call, user._id, {
        title,
        // Devices show it to whoever stands beside: nothing ties a name to a confidential clinic.
        message: [!department.confidential && department.name, namesOf(call, rows)]
          .filter(Boolean)
          .join(': '),
        type: 'department',
        patientId: rows.length === 1 ? rows[0]!.patientId : undefined,
        data: { departmentId: department._id },
      });
  };
  tell('Expected tomorrow', expected);
  tell('Missed follow-up', missed);
}

function tellOfAccess(call: Call, department: Department, last: string | undefined): void {
  const { user } = call;
  const today = todayOf(call);
  const known = last ? addDays(last, ACCESS_ENDS) : addDays(today, -1);
  const members = membersOf(call, department._id);
  const decides = leadersOf(call, department).includes(user._id);
  const endsSoon = ({ expiresAt, status }: Member) => {
    const day = expiresAt && status === 'active' ? dayThere(call, expiresAt) : '';
    return day > known && day <= addDays(today, ACCESS_ENDS);
  };
  for (const { userId, expiresAt } of members.filter(endsSoon)) {
    if (userId !== user._id && !decides) continue;
    const person = call.table<{ name: string }>('ehr:staff').first('userId' as 'name', userId);
    notify(call, user._id, {
      title: userId === user._id ? 'Your access is about to end' : 'Access is about to end',
      message: [
        userId !== user._id && person?.name,
        department.name,
        `until ${formatDay(expiresAt!, 'short')}`,
      ]
        .filter(Boolean)
        .join(' · '),
      type: 'department',
      data: { subtype: 'access', departmentId: department._id },
    });
  }
}

/** Marks as done today what is done once a day, with the day before on which it was; nothing where it is done already. */
function beginDay(call: Call, id: string): { last?: string } | undefined {
  const told = call.table<{ day: string }>('ehr:department-notices');
  const today = todayOf(call);
  const last = told.get(id)?.day;
  if (last && last >= today) return undefined;
  if (last) told.update(id, { day: today });
  else told.add({ _id: id, day: today });
  return { last };
}

/** From when to when patients are up: whoever is first there late or at midnight must not have them woken. */
const BY_DAY = [8, 21] as const;

/**
 * What is told without anybody's act: who is expected tomorrow, who did not come, whose access ends, whose doctor is on leave
 * from today. Nothing runs here while nobody works, so it is made once a day, when its reader first asks for news.
 */
export function tellOfTheDay(asked: Call): void {
  if (!asked.facilityId) return;
  // Whoever looks in from another time zone has another tomorrow than those who are expected.
  const call = { ...asked, ...hospitalClock(asked) };
  if (beginDay(call, `everybody ${call.facilityId}`)) endIdleDepartments(call);
  const [from, to] = BY_DAY.map(hour => hourOf(todayOf(call), hour, zoneOf(call)));
  const areUp = Date.now() >= from! && Date.now() < to!;
  const texted = areUp && beginDay(call, `patients ${call.facilityId}`);
  if (texted) remindPatients(call, texted.last);
  const begun = beginDay(call, `${call.user._id} ${call.facilityId}`);
  if (!begun) return;
  const { last } = begun;
  const since = last ?? addDays(todayOf(call), -1);
  tellOfLeaveBegun(call, since);
  for (const department of call.table<Department>('ehr:departments').by('facilityId', call.facilityId)) {
    tellOfPatients(call, department, since);
    tellOfAccess(call, department, last);
  }
}
