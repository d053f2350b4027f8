/*
 * Does two daily jobs for a facility: it texts patients about their follow-ups, and winds down
 * read-only departments where work has ceased. tellOfTheDay starts each at most once a day and
 * passes a call set to the hospital's clock, so days are counted there and not where the reader
 * sits. The texts depend on the day of the run before, the winding down on idleWarnedOn, which one
 * run writes on the department and a later one reads.
 */
import { addDays, formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Department } from '../sample/places';
import { departmentsHere, switchDepartment } from './departmentFigures';
import { activeIn, openFollowUps } from './departmentPatients';
import { stateLeft } from './departmentPolicy';
import { notify, peopleWith } from './notifications';
import { messagePatient } from './patientMessages';

const settingsOf = (call: Call, { _id }: Department) => call.table('ehr:department-settings').get(_id);

/** Whoever reads along on somebody's phone learns of no clinic. */
function textThoseOf(call: Call, departments: readonly Department[], day: string, word: string): void {
  const patients = departments
    .flatMap(each => activeIn(call, each._id))
    .filter(({ _id }) => openFollowUps(call, _id).some(({ dueAt }) => dayThere(call, dueAt) === day))
    .map(({ patientId }) => patientId);
  const hospital = call.table<{ name: string }>('ehr:facilities').get(call.facilityId)?.name;
  // The set keeps somebody with follow-ups in two departments, or two in one, from getting the
  // same text twice.
  for (const patientId of new Set(patients))
    messagePatient(call, patientId, `${hospital}: your follow-up is ${word}, ${formatDay(day)}.`);
}

/** Whom departments expect tomorrow; and today, where nobody was at work yesterday to have it sent. */
export function remindPatients(call: Call, last = ''): void {
  const today = todayOf(call);
  const departments = departmentsHere(call).filter(each => settingsOf(call, each)?.smsReminders === true);
  textThoseOf(call, departments, addDays(today, 1), 'tomorrow');
  // On 10 March with a last run on the 9th, today's patients were texted then as tomorrow's; with
  // a last run on the 8th they were not. On the very first run last is empty, and only tomorrow's
  // are told.
  if (last && last < addDays(today, -1)) textThoseOf(call, departments, today, 'today');
}

/**
 * Holds where the settings name no number of days.
 */
const USUAL_DAYS = 180;
/**
 * Both how long before the end the warning goes out, and the least time between warning and
 * switching off.
 */
const WARNED_DAYS = 14;

/** The last day on which anybody worked in a department, or changed what it may do. */
function lastWork(call: Call, { _id }: Department): string {
  const worked = call
    .table<{ departmentId: string; createdAt: string }>('ehr:department-activity')
    .by('departmentId', _id);
  const switched = call
    .table<{ departmentId: string; changedAt: string }>('ehr:department-changes')
    .by('departmentId', _id);
  // Switching counts as work, so a department made read-only today starts its idle days today.
  const [last] = [...worked.map(each => each.createdAt), ...switched.map(each => each.changedAt)]
    .sort()
    .reverse();
  return last ? dayThere(call, last) : '';
}

/** A read-only department in which nobody has anything to do any more is switched off, and that is told in time. */
function endIdle(call: Call, department: ReturnType<typeof departmentsHere>[number]): void {
  if (department.state !== 'read_only' || stateLeft(call, department._id) !== 'disabled') return;
  const days = Number(settingsOf(call, department)?.sunsetAfterDays ?? USUAL_DAYS);
  const since = lastWork(call, department);
  // A setting of 0 keeps the department read-only for good, and without any recorded work there is
  // no day to count from.
  if (days === 0 || !since) return;
  const today = todayOf(call);
  const warnedOn = String(department.idleWarnedOn ?? '');
  // Work on the day of the warning or later makes the warning void: the idle days start again, and
  // a new warning has to come first.
  if (warnedOn > since) {
    // Idle since 1 June with 30 days allowed, but warned only on 25 June, it goes off from 9 July
    // and not on 1 July.
    const isOver = today >= addDays(since, days) && today >= addDays(warnedOn, WARNED_DAYS);
    if (isOver) switchDepartment(call, department, 'disabled', `Without work for ${days} days`, 'System');
    return;
  }
  if (today < addDays(since, days - WARNED_DAYS)) return;
  // The later of the two days that the check above will ask for, so that the date in the message
  // holds.
  const last = [addDays(since, days), addDays(today, WARNED_DAYS)].sort().at(-1)!;
  call.table('ehr:departments').update(department._id, { idleWarnedOn: today });
  for (const userId of peopleWith(call, 'super admin'))
    notify(call, userId, {
      title: `${department.name} will be switched off`,
      message: `On ${formatDay(last)}: nobody has worked there since ${formatDay(since)}. Its records are kept.`,
      type: 'department',
      data: { departmentId: department._id },
    });
}

export function endIdleDepartments(call: Call): void {
  for (const department of departmentsHere(call)) endIdle(call, department);
}
