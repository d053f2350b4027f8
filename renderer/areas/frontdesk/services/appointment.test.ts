import { expect, test } from 'vitest';
import { appointmentOf, doctorAvailabilityOf } from './appointment';

const start = '2026-03-05T09:00:00.000Z';
const user = 'a0b7cfa1-0000-4000-8000-000000000001';

test.each([
  {
    patientId: 'p1',
    patientName: 'Ada Low',
    providerId: user,
    doctorName: 'Mary Kila',
    scheduledDate: start,
  },
  {
    patientId: 'VEL-9',
    patient: { _id: 'p1', firstName: 'Ada', lastName: 'Low' },
    doctor: { userId: user, user: { firstName: 'Mary', lastName: 'Kila' } },
    startTime: start,
  },
  {
    patient: { id: 'p1', name: 'Ada Low' },
    provider: user,
    providerName: 'Mary Kila',
    appointmentDate: start,
    startTime: '09:00',
  },
])('one appointment reads alike in %j', sent => {
  const shown = { patientId: 'p1', patientName: 'Ada Low', doctorId: user, doctorName: 'Mary Kila' };
  expect(appointmentOf(sent)).toMatchObject({ ...shown, scheduledDate: start });
});

test('states have one spelling, and walk-ins one mark', () => {
  const words = ['Checked In', 'checkedin', 'in-progress', 'noshow', 'No Show', ''];
  expect(words.map(status => appointmentOf({ status }).status)).toEqual([
    ...['checked_in', 'checked_in', 'in_progress', 'no_show', 'no_show', ''],
  ]);
  const marks = [{ isWalkIn: true }, { type: 'Walk-in' }, { appointmentType: 'walk_in' }, {}];
  expect(marks.map(sent => appointmentOf(sent).isWalkIn)).toEqual([true, true, true, false]);
});

test('inner identifiers are no names, card numbers no records, and a caller has their own name', () => {
  const sent = { patientId: 'VEL-9', patientName: user, doctor: user };
  expect(appointmentOf(sent)).toMatchObject({
    patientId: '',
    veltoId: 'VEL-9',
    patientName: '',
    doctorName: '',
  });
  const caller = {
    isProvisional: true,
    callerFirstName: 'Ruth',
    callerLastName: 'Oala',
    callerDob: '1990-04-02',
  };
  expect(appointmentOf(caller)).toMatchObject({ patientName: 'Ruth Oala', dateOfBirth: '1990-04-02' });
});

test('read twice it is the same, with what this device notes in it', () => {
  const patient = { _id: 'p1', name: 'Ada Low', isDeceased: true };
  const sent = { _id: 'a1', _syncFailed: true, patient, doctorId: 'd1', status: 'noshow', time: '12 min' };
  const once = appointmentOf(sent);
  expect(once).toMatchObject({ _id: 'a1', _syncFailed: true, isDeceased: true, waitMinutes: 12 });
  expect(appointmentOf({ ...once })).toEqual(once);
});

test('a doctor of the day is known by the account that appointments name', () => {
  const sent = { _id: 'staff', id: 'account', userId: 'account', fullName: 'Ada Low', specialty: 'Surgery' };
  expect(doctorAvailabilityOf(sent)).toMatchObject({
    doctorId: 'account',
    name: 'Ada Low',
    specialization: 'Surgery',
    isWorkingDay: true,
    hasSchedule: true,
    sessions: [],
  });
});
