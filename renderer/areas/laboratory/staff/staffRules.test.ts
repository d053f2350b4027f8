import { expect, test } from 'vitest';
import { changesOf, formOf, invitationOf, splitPhone } from './staffRules';

test.each([
  ['+16847331234', '+1684', '7331234'],
  ['+1 415 555 0100', '+1', '415 555 0100'],
  ['+999123', '+685', '999123'],
  ['', '+685', ''],
])('%s is %s and %s', (stored, countryCode, phoneNumber) => {
  expect(splitPhone(stored)).toEqual({ countryCode, phoneNumber });
});

const member = {
  id: 's1',
  firstName: 'Linda',
  lastName: 'Vele',
  role: 'PATHOLOGIST',
  phoneNumber: '+67570000001',
};

test('an edit takes back what was emptied', () => {
  const form = { ...formOf(member), departmentId: '', phoneNumber: ' ' };
  expect(changesOf(member, form)).toMatchObject({ departmentId: null, phoneNumber: null });
  expect(changesOf({ ...member, phoneNumber: '' }, form)).not.toHaveProperty('phoneNumber');
});

test('an invitation leaves out what nobody entered', () => {
  const form = { ...formOf(), firstName: ' Ana ', email: 'ana@lab.example', role: 'PHLEBOTOMIST' };
  expect(invitationOf(form)).toEqual({ firstName: 'Ana', email: 'ana@lab.example', role: 'PHLEBOTOMIST' });
  const called = { ...form, countryCode: '+675', phoneNumber: '07 000 123' };
  expect(invitationOf(called)).toMatchObject({ phoneNumber: '+6757000123' });
});
