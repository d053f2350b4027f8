import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('whoever knows only their age is not registered a second time without a question', async () => {
  const world = await openWorld();
  const desk = await world.signIn('receptionist');
  const ada = { firstName: 'Ada', lastName: 'Low', gender: 'female' };
  await world.put('ehr', 'patients', [
    {
      ...ada,
      _id: 'ada',
      dateOfBirth: '1982-09-05',
      allergies: ['Penicillin'],
      voterId: 'V 123',
      npfNumber: 'N/A',
    },
  ]);
  const register = async (changes: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/patients`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${desk.token}` },
      body: JSON.stringify({ ...ada, ...changes }),
    });
    return (await response.json()).candidates?.map((each: { _id: string }) => each._id) ?? 'registered';
  };
  const guessed = { dateOfBirth: '1984-01-01', dateOfBirthEstimated: true };
  expect(await register(guessed)).toEqual(['ada']);
  expect(await register({ ...guessed, gender: 'male' })).toBe('registered');
  expect(await register({ ...guessed, dateOfBirth: '2004-01-01' })).toBe('registered');
  expect(await register({ dateOfBirth: '1983-09-05' })).toBe('registered');
  // Another desk has asked for the family name first, and for all names.
  expect(await register({ firstName: 'Low', lastName: 'Ada Mere', dateOfBirth: '1982-09-05' })).toEqual([
    'ada',
  ]);
  expect(await register({ firstName: 'Ida', nationalId: 'N1', voterId: 'v-12 3' })).toEqual(['ada']);
  expect(await register({ firstName: 'Eva', nationalId: '-' })).toBe('registered');
  expect(await register({ firstName: 'Eva', nationalId: 'n/a' })).toBe('registered');
  await world.close();
});

test('a patient of another hospital is found by a whole card, and their record here is told of when they come', async () => {
  const world = await openWorld();
  const { token, facilityId } = await world.signIn('receptionist');
  const ada = {
    firstName: 'Ada',
    lastName: 'Low',
    gender: 'female',
    dateOfBirth: '1982-09-05',
    isActive: true,
  };
  await world.put('ehr', 'patients', [
    { ...ada, _id: 'here', facilityId, phoneNumber: '74091125', voterId: 'V12345' },
    { ...ada, _id: 'there', facilityId: 'hilltop', passportNumber: 'P7071234' },
  ]);
  const ask = async (path: string, body: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/patients/${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });
    return (await response.json()).data;
  };
  const found = (typed: string) => ask('global-lookup', { identifier: typed, name: typed });
  expect(await found('7071')).toEqual([]);
  expect(await found('P 70-71234')).toMatchObject([{ _id: 'there' }]);
  const listed = await fetch(`${world.settings.apiBaseUrl}/patients?search=v%2012-345`, {
    headers: { Authorization: `Bearer ${token}` },
  });
  expect((await listed.json()).data).toMatchObject([{ _id: 'here' }]);
  expect(await ask('there/facilities', { facilityId })).toMatchObject({
    possibleDuplicates: [{ _id: 'here', matchType: 'demographic' }],
  });
  // A baby comes with its mother's phone; a year may have been typed wrong.
  const calledBy = { phone: '74091125', lastName: 'Low', dateOfBirth: '2026-12-30' };
  expect(await ask('find-duplicates', { ...calledBy, firstName: 'Baby' })).toEqual([]);
  expect(await ask('find-duplicates', { ...calledBy, firstName: 'Ada' })).toMatchObject([{ _id: 'here' }]);
  await world.close();
});
