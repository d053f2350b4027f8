/*
 * Checks how a patient's doses and tasks are ordered into due, next and more, and how their times
 * are worded. The time is passed in everywhere, so no result hangs on the real clock.
 */
import { expect, test } from 'vitest';
import type { ShiftBed } from '../services/activeShift';
import { patientWork, workTimeText } from './dueWork';

/**
 * Months count from zero, so this is 10:00 on 5 May.
 */
const now = new Date(2026, 4, 5, 10, 0).getTime();
const at = (hour: number, minute = 0) => new Date(2026, 4, 5, hour, minute).toISOString();
const bed = (dosesDue: number, nextDoseAt: string, laterDoseAt?: string) =>
  ({ dosesDue, nextDoseAt, laterDoseAt }) as ShiftBed;
const task = (title: string, dueAt: string, more = {}) => ({ title, dueAt, status: 'pending', ...more });

test('the earliest is due, what follows is next, and doses are late only after an hour', () => {
  const tasks = [
    task('Turn', at(13)),
    task('Vital signs', at(9, 30), { type: 'vitals' }),
    task('Round', at(8), { type: 'medication' }),
    task('Done', at(8), { status: 'completed' }),
    task('Dressing', at(10, 30)),
  ];
  // Medicines of 09:15 are not yet an hour late, but a task has no such grace, so 09:30 is.
  // "Round" is left out because the bed's doses already cover it, "Done" has ended, and 13:00 lies
  // beyond the hour; only "Dressing" is left to count.
  const work = patientWork(bed(3, at(9, 15)), tasks, now);
  expect(work).toMatchObject({
    due: { what: 'Medicines, 3 doses', isLate: false },
    next: { what: 'Vital signs', kind: 'vitals', isLate: true },
    more: 1,
  });
  expect(workTimeText(work.next!, now)).toBe('09:30, 30\u00a0min\u00a0late');
  expect(workTimeText({ ...work.next!, at: now - 13 * 3_600_000 }, now)).toBe('21:00, 13\u00a0h\u00a0late');
  // From a day on, the clock time is dropped and only the delay remains.
  expect(workTimeText({ ...work.next!, at: now - 27 * 3_600_000 }, now)).toBe(
    '1\u00a0d\u00a03\u00a0h\u00a0late',
  );
  expect(patientWork(bed(1, at(8)), [], now).due).toMatchObject({ isLate: true, what: 'Medicines, 1 dose' });
  expect(patientWork(bed(1, at(8), at(14)), tasks.slice(0, 1), now).next).toMatchObject({ what: 'Turn' });
  expect(patientWork(bed(1, at(8), at(12)), tasks.slice(0, 1), now).next).toMatchObject({
    at: Date.parse(at(12)),
  });
  const glucose = { names: ['glucose'], dueAt: at(9, 55), othersDueAt: at(0) };
  // Glucose comes first although the others were due at midnight; 5 doses less that one leave 4.
  expect(patientWork({ ...bed(5, at(0), at(14)), atOnce: glucose }, [], now)).toMatchObject({
    due: { what: 'Glucose', isAtOnce: true },
    next: { what: 'Medicines, 4 doses', at: Date.parse(at(0)), isLate: true },
  });
  expect(patientWork(undefined, [task('Later', at(12))], now)).toMatchObject({ due: undefined, more: 0 });
});
