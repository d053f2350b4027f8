import { hospitalDay, onHospitalClock, parseDay, toIsoDay, weekdayName } from '#core/kit/dates';
import { hospitalMoment } from '#core/session/sessionStore';
import type { EnrolmentFollowUp } from '../services/workspace/enrolments';
import type { OpeningHours } from '../services/workspace/queue';
import { hoursText } from '../workspace/queueRules';
import { FOLLOW_UP_TYPES } from './recordWords';

/** What was given up doesn't stand in the way of another one. */
const GIVEN_UP = ['cancelled', 'rescheduled'];

const dayOf = (moment: string) => {
  const date = onHospitalClock(moment);
  return date && toIsoDay(date);
};

/** Whether its day has come: nobody has missed what lies ahead. */
export const isDue = (dueAt: string, now = hospitalDay()): boolean => (dayOf(dueAt) ?? '') <= now;

/** Whether the patient is expected for the same on that day already. */
export const isPlannedTwice = (
  planned: readonly Pick<EnrolmentFollowUp, 'dueAt' | 'type' | 'status'>[],
  day: string,
  type: string,
): boolean =>
  planned.some(
    each => each.type === type && !GIVEN_UP.includes(each.status) && day !== '' && dayOf(each.dueAt) === day,
  );

export const twiceText = (day: string, type: string): string =>
  `A ${FOLLOW_UP_TYPES.label(type).toLowerCase()} is already scheduled for ${day}. Save again to add a second one.`;

export const PAST_DAY = 'Due date is in the past. Pick today or a future date.';
export const isPast = (day: string, now = hospitalDay()): boolean => day !== '' && day < now;

/** Nine in the morning of that day, where the department is. */
export const dueMoment = (day: string): string => hospitalMoment(day, '09:00');

/** Nobody should travel to a clinic on a day when it is closed. */
export function openingText(hours: OpeningHours | undefined, day: string): string {
  if (!hours) return '';
  const date = parseDay(day);
  const weekday = date && weekdayName(date);
  const isClosed = weekday && !hours.days.includes(weekday);
  return `${isClosed ? `Closed on ${weekday}s. ` : ''}Open ${hoursText(hours)}`;
}
