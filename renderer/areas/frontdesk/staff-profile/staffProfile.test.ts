/*
 * Pins down the rules of the staff profile with small inputs: the kind of work read from a role,
 * the order and split of the desk's day, and the helpers for words, badges, bar widths and ids.
 */
import { expect, test } from 'vitest';
import { appointmentOf } from '../services/appointment';
import { roleHomeKind } from '../shared/roleHome';
import { barWidth } from './PlaceholderPanel';
import { appointmentBadgeClass, deskDay, memberIdOf, titleCase } from './profileRules';

// Roles may be text or records. A blank name must not hide the title behind it, and "Front Desk
// Nurse" has to count as a nurse although it also names the desk.
test.each([
  ['Lab Admin', 'lab'],
  ['Front Desk Nurse', 'nurse'],
  [{ displayName: 'Hospital Porter' }, 'support'],
  [{ name: '', title: 'Receptionist' }, 'receptionist'],
  ['', 'generic'],
])('%j works as %s', (role, kind) => expect(roleHomeKind(role)).toBe(kind));

test('the queue holds who is still to come, those without a time first', () => {
  // Rows pass through appointmentOf first, since deskDay compares lower-case codes and "CONFIRMED"
  // has to land in the queue.
  const rows = [
    { _id: 'late', status: 'CONFIRMED', scheduledDate: '2026-03-01T11:00:00Z' },
    { _id: 'here', status: 'checked_in', scheduledDate: '2026-03-01T08:00:00Z' },
    { _id: 'soon', status: 'scheduled', scheduledDate: '2026-03-01T09:00:00Z' },
    { _id: 'any', status: 'scheduled' },
  ].map(appointmentOf);
  const { queue, day } = deskDay(rows);
  expect([queue, day].map(list => list.map(row => row._id))).toEqual([
    ['any', 'soon', 'late'],
    ['any', 'here', 'soon', 'late'],
  ]);
});

test('words, tones and bars', () => {
  expect([appointmentBadgeClass('CHECKED_IN'), appointmentBadgeClass('paused')]).toEqual([
    'sp-appt-badge sp-appt-badge--active',
    'sp-appt-badge',
  ]);
  expect([titleCase({ name: 'intensive_CARE' }), titleCase(null)]).toEqual(['Intensive Care', '—']);
  // For row 3 and column 3 the sum is 21 + 39 = 60, the remainder by 40 is 20, and 55 + 20 gives
  // 75.
  expect([barWidth(0, 0), barWidth(3, 3)]).toEqual([55, 75]);
  expect([memberIdOf({ staff: { _id: 's1' } }), memberIdOf({ id: 's2' }), memberIdOf(null)]).toEqual([
    's1',
    's2',
    '',
  ]);
});
