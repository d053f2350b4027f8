/*
 * Runs `joinRecords` once on two forms of one person, chosen so that a single call meets skipped,
 * equal, missing, extended and contradicting fields.
 */
import { expect, test } from 'vitest';
import { joinRecords } from './sameRecord';

test('a record gets what it lacks, and keeps what it says', () => {
  const entered = {
    _id: 'local',
    firstName: 'mary',
    dateOfBirth: '1990-05-01T00:00:00.000Z',
    gender: 'unknown',
    phone: '712',
    village: 'Koki',
    allergies: ['Penicillin', 'Latex'],
    forceCreateNew: true,
    facilityId: 'f',
    nationalId: 'P1234',
    voterId: '77',
  };
  const stored = {
    _id: 'known',
    firstName: 'Mary',
    dateOfBirth: '1990-05-01',
    phone: '799',
    nationalId: 'P9999',
    allergies: ['latex'],
  };
  // 'mary' and the timed birth date equal their stored forms after `plain`; `nationalId` is
  // compared although its name ends in "Id".
  expect(joinRecords(entered, stored)).toEqual({
    added: { village: 'Koki', allergies: ['latex', 'Penicillin'], voterId: '77' },
    lists: { allergies: ['latex'] },
    differing: ['phone', 'nationalId'],
  });
});
