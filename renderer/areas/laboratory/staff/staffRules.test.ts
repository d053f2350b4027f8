import { expect, test } from 'vitest';
import { labStaffMemberOf } from '../services/labStaffService';
import { changesOf, formOf, invitationOf, splitPhone } from './staffRules';

test.each([
  ['+16847331234', '+1684', '7331234'],
  ['+1 415 555 0100', '+1', '415 555 0100'],
  ['+999123', '+685', '999123'],
  ['', '+685', ''],
])('%s is %s and %s', (stored, countryCode, phoneNumber) => {
  expect(splitPhone(stored)).toEqual({ countryCode, phoneNumber });
});

const member = labStaffMemberOf({
  id: 's1',
  firstName: 'Linda',
  lastName: 'Vele',
  role: 'PATHOLOGIST',
  phoneNumber: '+67570000001',
});

test('an edit sends only what was changed, and takes back what was emptied', () => {
  const before = formOf({ ...member, departmentId: 'd1' });
  expect(changesOf(before, { ...before, departmentId: '', phoneNumber: ' ' })).toEqual({
    departmentId: null,
    phoneNumber: null,
  });
  expect(changesOf(before, { ...before, phoneNumber: '70 000 001', lastName: 'Vele-Tau' })).toEqual({
    lastName: 'Vele-Tau',
  });
});

test('an invitation leaves out what nobody entered', () => {
  const form = { ...formOf(), firstName: ' Ana ', email: 'ana@lab.example', role: 'PHLEBOTOMIST' };
  expect(invitationOf(form)).toEqual({ firstName: 'Ana', email: 'ana@lab.example', role: 'PHLEBOTOMIST' });
  const called = { ...form, countryCode: '+675', phoneNumber: '07 000 123' };
  expect(invitationOf(called)).toMatchObject({ phoneNumber: '+6757000123' });
});
