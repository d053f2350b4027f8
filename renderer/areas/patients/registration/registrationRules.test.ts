/*
 * Pins down what the registration dialog accepts, compares and sends, together with the phone,
 * appointment and doctor rules it relies on. Most cases spread a few changes over one valid
 * `form`, so a failure points at the changed field. Where today's date would alter the outcome,
 * either the clock is passed in or the date itself is left unchecked.
 */
import { describe, expect, test } from 'vitest';
import { staffMemberOf, worksAt } from '#areas/staff/services/staffMember';
import { splitPhone } from '../shared/phoneNumbers';
import { checkAppointment, emptyAppointment, startOf } from './appointmentRules';
import { doctorRow } from './doctorRules';
import {
  checkRegistration,
  detailsQuery,
  duplicateQuery,
  emptyRegistration,
  registrationBody,
  withStatedAge,
} from './registrationRules';

/**
 * Valid, yet untidy: the padded first name and the punctuated phone with its country code show in
 * later tests that both are cleaned before use.
 */
const form = {
  ...emptyRegistration('+675'),
  firstName: ' Maria ',
  lastName: 'Kila',
  dateOfBirth: '1984-05-03',
  gender: 'Female',
  phoneNumber: '+675 (712) 34-567',
};

// Columns are the typed number, the form's dial code, then the expected number and code. A leading
// 675 is cut from 67571234567 but kept in 6751234, where only four digits would remain. A code
// typed with a plus wins over the form's, and +1684 is taken whole.
test.each([
  ['9123456789', '+91', '9123456789', '+91'],
  ['919123456789', '+91', '9123456789', '+91'],
  ['+91 91234 56789', '+91', '9123456789', '+91'],
  ['0091 9123456789', '+91', '9123456789', '+91'],
  ['6751234', '+675', '6751234', '+675'],
  ['67571234567', '+675', '71234567', '+675'],
  ['+64 21 555 000', '+675', '21555000', '+64'],
  ['+1684 733 1234', '+685', '7331234', '+1684'],
])('the number %s with the dial code %s', (typed, dialCode, phoneNumber, phoneCountryCode) => {
  expect(splitPhone(typed, dialCode)).toEqual({ phoneNumber, phoneCountryCode });
});

describe('a registration', () => {
  test.each([
    [{ lastName: ' ' }, 'lastName', 'Please enter patient first and last name'],
    [{ dateOfBirth: '' }, 'dateOfBirth', 'Please enter date of birth'],
    [{ gender: '' }, 'gender', 'Please select gender'],
    [{ phoneNumber: ' ' }, 'phoneNumber', 'Please enter phone number'],
    [
      { phoneNumber: '712x4567' },
      'phoneNumber',
      'Please enter a valid phone number (digits, spaces, and dashes only)',
    ],
    [{ phoneNumber: '712 345' }, 'phoneNumber', 'Phone number must contain at least 7 digits'],
  ])('with %j is not sent', (changes, field, message) => {
    // Each row spoils one field, and the equality also proves which problem is reported first: a
    // blank phone asks for a number and does not complain about its length.
    expect(checkRegistration({ ...form, ...changes })).toEqual({ field, message });
  });

  test('sends codes, whole dates and one government ID, and leaves out what is empty', () => {
    expect(checkRegistration(form)).toBeUndefined();
    // `toEqual` fails on an additional key with a value, so this also proves that blank fields
    // such as the middle name are left out. The empty allergy list stays, because only empty texts
    // are dropped.
    expect(registrationBody(form, { facilityId: 'f1' })).toEqual({
      firstName: 'Maria',
      lastName: 'Kila',
      dateOfBirth: '1984-05-03T00:00:00.000Z',
      gender: 'female',
      phoneNumber: '71234567',
      phoneCountryCode: '+675',
      allergies: [],
      facilityId: 'f1',
    });
    const more = registrationBody(
      {
        ...form,
        ...withStatedAge('40'),
        gender: 'Fa’afafine',
        governmentIdType: 'passportNumber',
        governmentId: 'pa 123-456',
        chronicConditions: [{ name: 'Asthma, unspecified', code: 'J45.9' }, { name: 'Gout' }],
        latitude: -9.4,
        longitude: 147.2,
      },
      { createAnyway: true },
    );
    // The birth date worked out from the age 40 moves with today's date, so only its flag is
    // checked. The comma inside a diagnosis becomes a slash, since commas separate the diagnoses.
    expect(more).toMatchObject({
      dateOfBirthEstimated: true,
      gender: 'unknown',
      passportNumber: 'PA123456',
      chronicConditions: 'Asthma / unspecified, Gout',
      lat: -9.4,
      long: 147.2,
      forceCreateNew: true,
    });
    // Zero for both coordinates counts as no place, and a latitude without a longitude is no place
    // either.
    for (const place of [{ latitude: 0, longitude: 0 }, { latitude: 4 }])
      expect(registrationBody({ ...form, ...place })).not.toHaveProperty('lat');
  });

  test('is compared with what the server holds', () => {
    // Unlike the body that is sent, the comparison takes the bare calendar date and the gender as
    // it stands in the form.
    expect(duplicateQuery({ ...form, governmentId: '123 456' })).toEqual({
      firstName: 'Maria',
      lastName: 'Kila',
      dateOfBirth: '1984-05-03',
      gender: 'Female',
      phone: '71234567',
      identifier: '123456',
    });
    // With both names blank only the phone can start a search: five digits are too few, six are
    // enough.
    const unnamed = { ...form, firstName: '', lastName: '' };
    expect(detailsQuery({ ...unnamed, phoneNumber: '71234' })).toBeUndefined();
    expect(detailsQuery({ ...unnamed, phoneNumber: '712345' })).toMatchObject({ phone: '712345' });
  });
});

test('a first appointment begins when it was booked for', () => {
  // Months count from zero in `Date`, so 2 is March. All times here are local.
  const now = new Date(2026, 2, 5, 9, 30);
  const at = (changes: object) => startOf({ ...emptyAppointment, ...changes }, now);
  expect(at({ isWalkIn: true })).toEqual(now);
  expect(at({ date: '2026-03-09', time: '14:05' })).toEqual(new Date(2026, 2, 9, 14, 5));
  // A date without a time begins at local midnight.
  expect(at({ date: '2026-03-09' })).toEqual(new Date(2026, 2, 9));
  expect(checkAppointment({ ...emptyAppointment, type: 'consultation' })).toBe('Please select a date.');
  expect(checkAppointment({ ...emptyAppointment, type: 'consultation', isWalkIn: true })).toBe('');
});

test('doctors of this facility, however the directory names it', () => {
  // The same facility in three shapes, and a doctor with no facility at all, who counts as working
  // here.
  const here = [{ facilityId: 'f1' }, { facility: { _id: 'f1' } }, { facilities: [{ id: 'f1' }] }, {}];
  const elsewhere = [{ facilityId: 'f2' }, { assignedFacilities: ['f2'] }];
  expect(here.map(doctor => worksAt(staffMemberOf(doctor), 'f1'))).toEqual([true, true, true, true]);
  expect(elsewhere.map(doctor => worksAt(staffMemberOf(doctor), 'f1'))).toEqual([false, false]);
  // This record has no account of its own, so `userId` falls back to the record's `_id`.
  expect(
    doctorRow(staffMemberOf({ _id: 'd1', firstName: 'Ada', lastName: 'Low', specialty: 'Surgery' })),
  ).toMatchObject({
    userId: 'd1',
    name: 'Ada Low',
    subtitle: 'Surgery',
  });
});
