import { expect, test } from 'vitest';
import { workProfileOf } from '../services/rosterRecords';
import { emptiedIn, workProfileForm } from './qualifications';

test('a limit that is set is not emptied, which would never reach the server', () => {
  const before = workProfileForm(workProfileOf({ employmentType: 'full_time', maxConsecutiveNights: 3 }));
  expect(emptiedIn(before, before)).toEqual({});
  expect(emptiedIn({ ...before, maxConsecutiveNights: 2, grade: 'II' }, before)).toEqual({});
  expect(Object.keys(emptiedIn({ ...before, maxConsecutiveNights: '' }, before))).toEqual([
    'maxConsecutiveNights',
  ]);
});
