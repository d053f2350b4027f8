/*
 * Checks the pure rules between stored records and the forms: splitting names, filling gaps,
 * counting changes and judging input. The list of dial codes is tested here as well.
 */
import { expect, test } from 'vitest';
import { changedFields } from '#ui/settings/useEdits';
import { PHONE_DIAL_CODES } from './dialCodes';
import { contactFormOf, profileBodyOf, profileFormOf, profileProblems } from './profileRules';

test('a full name becomes a first name and the rest, however it was spaced', () => {
  const form = profileFormOf({ firstName: 'Mere', lastName: 'Tau', languages: ['Samoan'] });
  expect(form.fullName).toBe('Mere Tau');
  // The first word becomes the first name and the others are joined by single spaces: "Mere" and
  // "Ana Tau".
  expect(profileBodyOf({ ...form, fullName: '  Mere  Ana   Tau ' })).toMatchObject({
    firstName: 'Mere',
    lastName: 'Ana Tau',
    languages: ['Samoan'],
  });
  // A single word leaves the last name as an empty string, not undefined.
  expect(profileBodyOf({ ...form, fullName: 'Mere' })).toMatchObject({ firstName: 'Mere', lastName: '' });
  expect(profileBodyOf(form)).not.toHaveProperty('fullName');
});

test('contact details that were never given count as unchanged', () => {
  const saved = contactFormOf({ contactPhone1: '21212', contactPhone1DialCode: undefined });
  // Gaps are filled when the form is made: a missing dial code becomes +685 and a missing address
  // an empty text.
  expect(saved).toMatchObject({ contactPhone1: '21212', contactPhone1DialCode: '+685', contactEmail1: '' });
  expect(changedFields(saved, { ...saved })).toEqual([]);
  // Emptying a number that was saved counts as a change, just like filling in a new address.
  expect(changedFields(saved, { contactEmail1: 'a@b.ws', contactPhone1: '' })).toHaveLength(2);
});

test('dial codes carry the flags of their countries', () => {
  expect(PHONE_DIAL_CODES).toHaveLength(33);
  expect(PHONE_DIAL_CODES[0]).toEqual({ code: '+685', flag: '🇼🇸', name: 'Samoa' });
  expect(PHONE_DIAL_CODES.at(-1)).toMatchObject({ code: '+7', name: 'Russia' });
});

test('an account may keep an odd user name, but not take one', () => {
  const saved = profileFormOf({ firstName: 'Mere', username: 'Mere.Tau', email: 'mere@velto.example' });
  // "Mere.Tau" passes because it is the saved name; only the phone differs.
  expect(profileProblems(saved, { ...saved, phone: '21212' })).toEqual({});
  // "M.T" differs from the saved name, so it is judged and refused.
  const wrong = profileProblems(saved, { ...saved, fullName: ' ', username: 'M.T', email: 'mere' });
  expect(Object.keys(wrong)).toEqual(['fullName', 'username', 'email']);
});
