/*
 * Checks that personAt takes the age on the given day, with the day before a fourth birthday and
 * the birthday itself.
 */
import { expect, test } from 'vitest';
import type { Call } from '../../kit/routes';
import { World } from '../../kit/world';
import { personAt } from './people';

test('returns count people by their age on the day, not by that of today', () => {
  const patients = new World('people', 'none').table('ehr', 'patients');
  patients.add({ _id: 'p', gender: 'female', dateOfBirth: '2010-03-05' });
  // Any table name gives the patients here.
  const call = { table: () => patients } as unknown as Call;
  const ages = ['2014-03-04T12:00:00', '2014-03-05T12:00:00'].map(day => personAt(call, 'p', day).years);
  expect(ages).toEqual([3, 4]);
});
