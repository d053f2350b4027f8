/*
 * Checks the rules behind the doctor's appointment list without a screen or server. Raw records in
 * the differing shapes that answers may have are first read by appointmentOf, so the tests cover
 * that reading together with the rules. They settle the order and waits of the queue, whose
 * appointment a row is, which names are shown and which step comes next.
 */
import { expect, test } from 'vitest';
import { appointmentOf, doctorAvailabilityOf } from '#areas/frontdesk/services/appointment';
import {
  doctorNameOf,
  identityOf,
  isMine,
  knownAs,
  nextStep,
  patientOf,
  queueOf,
  waitColor,
  waitText,
} from './doctorAppointments';

/**
 * A fixed moment handed to the functions, so that the waits do not depend on the clock.
 */
const now = Date.parse('2026-03-10T10:00:00Z');

test('each in the queue waits for those before, whoever is being seen first', () => {
  // Given out of order on purpose: the one in progress must come first, the checked-in one before
  // the merely scheduled one, and the cancelled one must drop out.
  const rows = [
    { _id: 'c', status: 'scheduled', durationMinutes: 15 },
    { _id: 'x', status: 'cancelled' },
    { _id: 'b', status: 'checked in', duration: 20 },
    { _id: 'a', status: 'in progress', startedAt: '2026-03-10T09:50:00Z' },
  ].map(appointmentOf);
  // The visit under way still adds 20 minutes ten minutes after its start, so b waits 20. The 20
  // minutes of b come on top, so c waits 40; the 15 minutes of c itself count for nobody here.
  expect(queueOf(rows, now).map(({ appointment, wait }) => [appointment._id, waitText(wait)])).toEqual([
    ['a', '0 min'],
    ['b', '20 min'],
    ['c', '40 min'],
  ]);
  expect([75, 120].map(waitText)).toEqual(['1 hr 15 min', '2 hr']);
});

// All three arrived at 08:55 and it is now 10:00. The first is due only now, so the early hour
// does not count; the second is an hour past their time; the third has no appointment, so the 65
// minutes since arrival count despite the later date.
test.each([
  ['came an hour early', { scheduledDate: '2026-03-10T10:00:00Z' }, 'good'],
  ['waits an hour after their time', { scheduledDate: '2026-03-10T09:00:00Z' }, 'critical'],
  ['came without an appointment', { scheduledDate: '2026-03-10T11:00:00Z', isWalkIn: true }, 'critical'],
])('the wait of whoever %s (%j) is %s', (_, fields, color) => {
  const row = { _id: 'a', status: 'checked_in', checkedInAt: '2026-03-10T08:55:00Z', ...fields };
  expect(waitColor(appointmentOf(row), now)).toBe(color);
});

const user = { id: 'd1', firstName: 'Ann', lastName: 'Lee' };

// An id decides before a name does. Where only a name is given, the title, capitals and extra
// spaces make no difference, and a row that names nobody belongs to nobody.
test.each([
  [{ providerId: 'd1' }, true],
  [{ provider: { userId: 'd1', name: 'Somebody' } }, true],
  [{ doctorName: 'Dr.  ann lee' }, true],
  // A colleague of the same name, whom the directory may not know yet.
  [{ doctorName: 'Ann Lee', providerId: 'd2' }, false],
  [{}, false],
])('%j is this doctor’s: %s', (row, mine) => {
  expect(isMine(appointmentOf(row), identityOf(user))).toBe(mine);
});

test('of two doctors with one name each has only what is known to be theirs', () => {
  // The directory holds two entries of this name, so the name alone proves nothing any more. The
  // entry with userId d1 also makes its own id s1 count as this doctor's.
  const me = knownAs(identityOf(user), [
    doctorAvailabilityOf({ name: 'Dr Ann Lee', _id: 's1', userId: 'd1' }),
    doctorAvailabilityOf({ name: 'Ann Lee' }),
  ]);
  const rows = [{ doctorName: 'Ann Lee' }, { doctorId: 'd1' }, { doctor: { _id: 's1' } }];
  expect(rows.map(row => isMine(appointmentOf(row), me))).toEqual([false, true, true]);
});

test('a doctor who is only an identifier is called by the name at hand, never by the identifier', () => {
  // A bare identifier gives way to the signed-in doctor's name with the title added, while a
  // readable name in the same place is kept.
  expect(doctorNameOf(appointmentOf({ provider: '5f43a1b2c3d4e5f60718293a' }), user)).toBe('Dr. Ann Lee');
  expect(doctorNameOf(appointmentOf({ doctor: 'Dr. Moi' }), user)).toBe('Dr. Moi');
});

test('the patient is opened by their record, not by the number on their card', () => {
  // The row's patientId holds the card number, so the _id of the nested patient has to win.
  const row = { patientId: 'VEL-9', patient: { _id: 'p1', firstName: 'Mary', lastName: 'Kila' } };
  expect(patientOf(appointmentOf(row))).toMatchObject({ _id: 'p1', name: 'Mary Kila' });
});

test('each state offers its own next step', () => {
  // An empty status counts as not yet arrived and offers check-in. Paused and completed offer
  // nothing.
  expect(
    ['', 'Confirmed', 'checked in', 'in progress', 'paused', 'completed'].map(status =>
      nextStep(appointmentOf({ status })),
    ),
  ).toEqual(['checkIn', 'checkIn', 'start', 'complete', undefined, undefined]);
  // Nobody calls the dead up; a visit under way can still be closed.
  const patient = { isDeceased: true };
  // The same states as above but for a deceased patient: check-in and start disappear, complete
  // remains.
  expect(
    ['', 'checked in', 'in progress'].map(status => nextStep(appointmentOf({ status, patient }))),
  ).toEqual([...[undefined, undefined], 'complete']);
});
