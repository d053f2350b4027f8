/*
 * Checks what a filled-in staff form becomes before it is sent. buildStaffPayload picks the fields
 * by role and settles phone and hours; newStaffBody adds the account and defaults to that result,
 * while changedStaffBody builds it twice, before and after, and keeps the differences. The
 * temporary password generator is tested on its own.
 */
import { expect, test } from 'vitest';
import { buildStaffPayload, changedStaffBody, newStaffBody, type StaffFormValues } from './staffPayload';
import { generateTemporaryPassword } from './temporaryPassword';

/**
 * Holds answers for several roles at once, so that each test can show which of them a role leaves
 * out.
 */
const FORM: StaffFormValues = {
  firstName: ' Litia ',
  lastName: 'Temu',
  email: 'litia@harbour.example',
  phone: '675 7340',
  username: '',
  role: 'Nurse',
  department: 'Surgery',
  designation: 'Charge',
  gender: '',
  dateOfBirth: '',
  address: '',
  emergencyContactNumber: '',
  room: '',
  platform: '',
  timing: 'Night (8PM - 8AM)',
  startTime: '',
  endTime: '',
  workingDays: ['Monday'],
  skills: [],
  licenseNumber: 'RN-1',
  licenseExpiryDate: '2027-01-01',
  specialization: 'cardiology',
  nursingLevel: 'registered',
  consultationFee: '',
  laboratoryName: 'Main',
};

// Each row gives a role, fields that must be sent and fields that must be absent. An empty fee
// becomes null for a doctor.
test.each([
  [
    'Nurse',
    { nursingLevel: 'registered', licenseNumber: 'RN-1' },
    ['specialization', 'consultationFee', 'designation'],
  ],
  ['Doctor', { specialization: 'cardiology', consultationFee: null }, ['nursingLevel']],
  ['Billing Officer', { licenseNumber: 'RN-1' }, ['specialization']],
  ['Catering Staff', { role: 'Catering Staff' }, ['licenseNumber', 'licenseExpiryDate']],
  ['Support Staff', { designation: 'Charge' }, ['licenseNumber']],
  ['Admin', { department: 'Surgery' }, ['role', 'licenseNumber']],
])('%s is sent with what belongs to the role', (role, has, lacks) => {
  const body = buildStaffPayload({ ...FORM, role });
  expect(body).toMatchObject({ firstName: 'Litia', phone: '+675 7340', ...has });
  for (const name of [...lacks, 'username', 'password', 'laboratoryName'])
    expect(body).not.toHaveProperty(name);
});

// Ten digits or more that begin with a known calling code only gain a plus: 61 412 345 678 has
// eleven. The nine digits of 412 345 678 count as local and take the facility's country.
test.each([
  ['PG', '7222 3344', '+675 7222 3344'],
  ['PG', '675 7222 3344', '+675 7222 3344'],
  ['PG', '61 412 345 678', '+61 412 345 678'],
  ['PG', '+64 21 555', '+64 21 555'],
  ['AU', '412 345 678', '+61 412 345 678'],
])('in %s the number %s reaches its owner as %s', (country, phone, sent) => {
  localStorage.setItem('velto_facility_country_code', country);
  expect(buildStaffPayload({ ...FORM, phone })).toMatchObject({ phone: sent });
});

test('times go before the name of usual hours, and without either nothing is said of hours', () => {
  // The preset named in timing supplies these hours, which run past midnight.
  expect(buildStaffPayload(FORM)).toMatchObject({ startTime: '20:00', endTime: '08:00' });
  const exact = { startTime: '18:00', endTime: '21:00' };
  expect(buildStaffPayload({ ...FORM, ...exact })).toMatchObject(exact);
  // Evening is no key of the presets, so neither time is sent.
  expect(buildStaffPayload({ ...FORM, timing: 'Evening' })).not.toHaveProperty('startTime');
});

test('a change sends only what was changed', () => {
  const doctor = { ...FORM, role: 'Doctor' };
  expect(changedStaffBody({ ...doctor, phone: '+675 1' }, doctor)).toEqual({ phone: '+675 1' });
  expect(changedStaffBody({ ...doctor, consultationFee: 150 }, doctor)).toEqual({ consultationFee: 150 });
  // An emptied fee is built as null, which differs from 60 and is therefore sent.
  expect(changedStaffBody(doctor, { ...doctor, consultationFee: 60 })).toEqual({ consultationFee: null });
  // Empty lists are normally dropped from the payload, so removing the last skill needs an
  // explicit empty list.
  expect(changedStaffBody(FORM, { ...FORM, skills: ['acls'] })).toEqual({ skills: [] });
});

test('somebody new gets an account, and a fee only where one was entered', () => {
  const doctor = newStaffBody({ ...FORM, role: 'Doctor', timing: '' }, 'secret');
  // With no times and no timing, the usual hours fill in.
  expect(doctor).toMatchObject({ password: 'secret', platform: 'web', startTime: '08:00', endTime: '14:00' });
  expect(doctor).not.toHaveProperty('consultationFee');
  expect(newStaffBody({ ...FORM, role: 'Lab Admin' }, 'x')).toMatchObject({
    role: 'Lab Admin',
    laboratoryName: 'Main',
  });
  // buildStaffPayload leaves out Admin; newStaffBody puts the role back from the form.
  expect(newStaffBody({ ...FORM, role: 'Admin' }, 'x').role).toBe('Admin');
});

test('a temporary password has each kind of sign and none that is taken for another', () => {
  for (const length of [2, 14, 40]) {
    const password = generateTemporaryPassword(length);
    // A requested length of 2 is raised to 8.
    expect(password).toHaveLength(Math.max(8, length));
    for (const kind of [/[a-z]/, /[A-Z]/, /\d/, /[@$!%*?&]/]) expect(password).toMatch(kind);
    expect(password).not.toMatch(/[lIO01]/);
  }
});
