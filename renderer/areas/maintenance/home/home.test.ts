/*
 * Checks the wording of the home pages and the sorting of a technician's jobs. Raw records go
 * through the same readers the service module's types come from, and days and times are passed in,
 * so the results do not depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { inspection, readDashboard, workOrder } from '../services/maintenanceRecords';
import { greeting, summaryOf } from './homeWords';
import { hoursText, jobRows } from './technicianRows';

test('the day is greeted by the facility’s clock', () => {
  // The values stand on both sides of noon and of 18:00, where a wrong comparison would show.
  expect([719, 720, 1079, 1080].map(greeting)).toEqual([
    'Good morning',
    'Good afternoon',
    'Good afternoon',
    'Good evening',
  ]);
});

test('what the day brings', () => {
  // Gives due days 01, 02 and 03 of March: one before, one on and one after the day asked about.
  // The Pump, due later, must not be mentioned.
  const servicing = ['Chiller', 'Lift 1', 'Pump'].map((name, at) => ({
    asset: { name },
    nextDue: `2026-03-0${at + 1}`,
  }));
  const home = readDashboard({ counts: { newSince: 1, emergency: 2 }, servicing });
  expect(summaryOf(home, '2026-03-02')).toBe(
    '1 new request since yesterday. 2 emergency open. Chiller overdue. Lift 1 due today.',
  );
  expect(summaryOf(readDashboard({}), '2026-03-02')).toBe('0 new requests since yesterday.');
});

test('the most urgent job comes first, whenever it is planned, and old ones are gone', () => {
  // Noon on the 10th puts the edge of the week at noon on the 3rd, one minute after the oldest job
  // was completed.
  const now = Date.parse('2026-03-10T12:00:00Z');
  const job = (id: string, fields: object) =>
    workOrder({ id, status: 'open', priority: 'routine', ...fields });
  const done = (id: string, completedAt: string, hours: number) =>
    job(id, { status: 'completed', completedAt, hours });
  const rows = jobRows(
    {
      orders: [
        job('unplanned', {}),
        job('today', { plannedDate: '2026-03-10', plannedStart: '14:00' }),
        job('emergency next week', { plannedDate: '2026-03-17', priority: 'emergency' }),
        job('called off', { status: 'cancelled' }),
        done('lately', '2026-03-08T12:00:00Z', 1.25),
        done('yesterday', '2026-03-09T12:00:00Z', 2.5),
        done('a week and a minute ago', '2026-03-03T11:59:00Z', 4),
      ],
      inspections: [
        inspection({
          id: 'look',
          status: 'pending',
          plannedAt: '2026-03-10T09:00:00Z',
          request: { priority: 'urgent' },
        }),
      ],
    },
    '2026-03-10',
    'UTC',
    now,
  );
  expect(rows.filter(({ isDone }) => !isDone).map(({ _id }) => _id)).toEqual([
    'emergency next week',
    'look',
    'today',
    'unplanned',
  ]);
  // 1.25 and 2.5 make 3.75, written as 3.8. With the older job's 4 hours it would be 7.8.
  expect(hoursText(rows.filter(({ isDone }) => isDone))).toBe('3.8 h');
});
