/*
 * Pins down the rules behind both booking forms, without drawing them: what is refused, what is
 * sent, how a refusal is worded and when a caller is perhaps known already. Two builders,
 * `booking` and `call`, give a valid draft, and a case changes just the fields it is about. The
 * checks on past times get a fixed `now`, so their results don't depend on the day the tests run.
 */
import { expect, test } from 'vitest';
import { duplicateOf } from '#areas/patients/services/patient';
import {
  type BookingDraft,
  bookingDisplay,
  bookingFailure,
  bookingRequest,
  checkBooking,
  newBooking,
} from './bookingRules';
import {
  type CallDraft,
  callBooking,
  candidateDetails,
  checkCall,
  duplicateQuery,
  duplicateWords,
  newCall,
  withEmailOfCaller,
} from './callInRules';

/**
 * Local time, as it names no zone. 10:30 lies within a session from 08:00 to 12:00 and after one
 * that ends at 10:00.
 */
const now = new Date('2026-03-05T10:30:00');
const booking = (fields: Partial<BookingDraft> = {}): BookingDraft => ({
  ...newBooking(),
  patientId: 'p1',
  type: 'consultation',
  scheduledDate: '2026-03-05',
  clinic: 'Harbour',
  providerId: 'd1',
  ...fields,
});

const PAST = 'Appointment date and time cannot be in the past.';
const NEEDS_TIMES = 'Please select a From and To time for timed appointments.';
const NOT_AFTER = 'The To time must be after the From time.';

// A session may be booked until it ends, a fixed time until it starts: 08:00 to 12:00 is still
// open at 10:30, while timed 10:00 to 11:00 is past. A To before the From isn't by itself read as
// the next day: 09:00 to 01:00 passes, 10:00 to 09:00 doesn't.
test.each<[string, Partial<BookingDraft>, string | undefined]>([
  ['today without a time lasts to the end of the day', {}, undefined],
  ['yesterday is over', { scheduledDate: '2026-03-04' }, PAST],
  ['a session under way', { time: '08:00', toTime: '12:00' }, undefined],
  ['a session that has ended', { time: '08:00', toTime: '10:00' }, PAST],
  ['a night session under way', { time: '09:00', toTime: '01:00' }, undefined],
  ['mixed-up times', { time: '10:00', toTime: '09:00' }, PAST],
  ['a fixed time that has passed', { bookingType: 'timed', time: '10:00', toTime: '11:00' }, PAST],
  ['a fixed time without an end', { bookingType: 'timed', time: '11:00' }, NEEDS_TIMES],
  ['an end at the start', { bookingType: 'timed', time: '11:00', toTime: '11:00' }, NOT_AFTER],
  ['no doctor', { providerId: '' }, 'Please select a doctor.'],
  [
    'a walk-in needs neither day nor doctor',
    { isWalkIn: true, scheduledDate: '', providerId: '' },
    undefined,
  ],
  ['a walk-in needs a patient', { isWalkIn: true, patientId: '' }, 'Please select a patient.'],
])('booking: %s', (_name, fields, expected) => {
  expect(checkBooking(booking(fields), { now })).toBe(expected);
});

test('a booking sends what was entered and nothing else', () => {
  const timed = booking({
    bookingType: 'timed',
    time: '11:00',
    toTime: '11:45',
    reminder: 'sms',
    department: 'Outpatients',
    departmentId: 'dep1',
  });
  // Built from the same local time as the draft, so the comparison holds in whatever zone the
  // tests run.
  const start = new Date('2026-03-05T11:00:00').toISOString();
  const request = bookingRequest(timed, 'f1');
  expect(request).toEqual({
    patientId: 'p1',
    scheduledDate: start,
    type: 'consultation',
    isWalkIn: false,
    bookingType: 'timed',
    durationMinutes: 45,
    facilityId: 'f1',
    department: 'Outpatients',
    departmentId: 'dep1',
    clinic: 'Harbour',
    providerId: 'd1',
    reminderPreferences: ['SMS'],
    mode: 'in_person',
  });
  expect(bookingDisplay(request, { patientName: 'Ada Low' })).toEqual({
    status: 'scheduled',
    patientName: 'Ada Low',
    startTime: start,
    endTime: new Date('2026-03-05T11:45:00').toISOString(),
  });
  // A choice of null stands above the department in the draft. `toEqual` would overlook a key set
  // to undefined; this check doesn't.
  const none = bookingRequest(timed, 'f1', { departmentName: null, departmentId: null });
  expect(none).not.toHaveProperty('department');
  // A walk-in has neither a day nor times here, so it starts at `now` and gets 15 minutes.
  const walkIn = bookingRequest(booking({ isWalkIn: true, scheduledDate: '' }), undefined, undefined, now);
  expect([walkIn.scheduledDate, walkIn.durationMinutes]).toEqual([now.toISOString(), 15]);
});

// 'Drew Kila' begins with 'Dr' but is still given the title. Without a time the 'at' is left out,
// and without a doctor the sentence is a general one.
test.each([
  [
    'Dr. Kila is already booked',
    'Mary Kila',
    '5 March 2026',
    '10:00',
    'Dr. Mary Kila is not available on 5 March 2026 at 10:00.',
  ],
  ['That slot is gone', 'Drew Kila', '5 March 2026', '', 'Dr. Drew Kila is not available on 5 March 2026.'],
  ['Conflict', undefined, '', '', 'The selected doctor is not available at the requested time.'],
])('a clash (%s) names the doctor and the time', (message, doctor, date, time, expected) => {
  const failure = bookingFailure(message, doctor, { date, time });
  expect(failure).toEqual({
    message: `${expected} Please choose a different time or date.`,
    isClash: true,
  });
});

test("the patient's own clash and other refusals keep the server's words", () => {
  const when = { date: '', time: '' };
  const own = 'This patient already has an appointment at this time';
  // Counts as a clash, yet isn't reworded as the doctor being unavailable, which would name the
  // wrong cause.
  expect(bookingFailure(own, 'Mary Kila', when)).toEqual({ message: own, isClash: true });
  expect(bookingFailure('No right to book', 'Mary Kila', when)).toMatchObject({
    message: 'No right to book',
    isClash: false,
  });
});

/**
 * Holds raw input: spaces around the first name and within the phone number, and a date of birth
 * with a time. The query test below relies on all three.
 */
const call = (fields: Partial<CallDraft> = {}): CallDraft => ({
  ...newCall('675'),
  callerFirstName: ' Mary ',
  callerLastName: 'Kila',
  callerGender: 'female',
  callerDob: '1990-04-02T00:00:00.000Z',
  callerPhone: '7123 4567',
  providerId: 'd1',
  scheduledDate: '2026-03-01',
  department: 'Outpatients',
  clinic: 'Harbour',
  ...fields,
});

// The first problem is the one reported, so with phone and department both missing it is the
// phone. A missing clinic goes to 'form'.
test.each<[Partial<CallDraft>, string | undefined]>([
  [{}, undefined],
  [{ callerFirstName: ' ' }, 'callerFirstName'],
  [{ callerPhone: '', department: '' }, 'callerPhone'],
  [{ clinic: '' }, 'form'],
  [{ bookingType: 'timed', toTime: '11:00' }, 'time'],
  [{ bookingType: 'timed', time: '11:00', toTime: '10:00' }, 'toTime'],
])('a call with %j is stopped at %s', (fields, field) => {
  expect(checkCall(call(fields))?.field).toBe(field);
});

test('the search for the caller gets the date of birth alone, and a phone only when it tells something', () => {
  const query = { firstName: 'Mary', lastName: 'Kila', dateOfBirth: '1990-04-02', gender: 'female' };
  expect(duplicateQuery(call())).toEqual({ ...query, phone: '71234567' });
  // Five digits are too few to search by, so the phone is left out; the eight above are sent
  // without their space.
  expect(duplicateQuery(call({ callerPhone: '71 234' }))).toEqual(query);
  // Unlike the query, the booking keeps the date of birth and the phone as entered; the name is
  // trimmed in both.
  expect(callBooking(call())).toMatchObject({
    callerFirstName: 'Mary',
    callerDob: '1990-04-02T00:00:00.000Z',
    callerPhone: '7123 4567',
    callerPhoneCountryCode: '+675',
    bookingType: 'queue',
    durationMinutes: 15,
  });
});

test('a phone number alone may be the family’s; anything more is perhaps the caller', () => {
  const byPhone = duplicateOf({ _id: '1', matchType: 'phone' });
  const byName = duplicateOf({ _id: '2', matchType: 'demographic' });
  expect(duplicateWords([byPhone, byPhone]).title).toBe('Phone number already registered');
  // One match beyond the phone number is enough to drop the milder wording, and the count covers
  // both people.
  expect(duplicateWords([byPhone, byName]).text).toMatch(/^2 patients with matching details already exist\./);
  const namesake = duplicateOf({ _id: '3', matchType: 'name', email: 'mary@example.org' });
  // A shared name doesn't make the email the caller's. A shared phone number lets it be offered,
  // so the next line gets the second candidate.
  expect(withEmailOfCaller([namesake])).toBeUndefined();
  expect(withEmailOfCaller([namesake, { ...byPhone, email: 'home@example.org' }])?._id).toBe('1');
  const row = {
    mrn: 'MRN1',
    dateOfBirth: '1990-04-02T00:00Z',
    phone: '7',
    phoneCountryCode: '+675',
  };
  expect(candidateDetails(duplicateOf(row))).toBe('No Velto ID  •  DOB 1990-04-02  •  +675 7');
  expect(candidateDetails(duplicateOf({ mrn: 'MRN1', veltoId: 'VEL-1' }))).toBe('ID VEL-1');
});
