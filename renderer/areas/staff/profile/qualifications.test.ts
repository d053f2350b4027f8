/*
 * Checks two rules of the qualifications form: a limit that was set may be changed but not
 * emptied, and a competency somebody holds is granted again only with a new date. The service is
 * spied on, so that the second test can see what would be sent.
 */
import { expect, test, vi } from 'vitest';
import { type Competency, workProfileOf } from '../services/rosterRecords';
import { rosterService } from '../services/rosterService';
import { addCompetency, emptiedIn, workProfileForm } from './qualifications';

test('a limit that is set is not emptied, which would never reach the server', () => {
  const before = workProfileForm(workProfileOf({ employmentType: 'full_time', maxConsecutiveNights: 3 }));
  expect(emptiedIn(before, before)).toEqual({});
  // Going from 3 nights to 2 is a change, and a grade that was empty before may be filled in.
  expect(emptiedIn({ ...before, maxConsecutiveNights: 2, grade: 'II' }, before)).toEqual({});
  expect(Object.keys(emptiedIn({ ...before, maxConsecutiveNights: '' }, before))).toEqual([
    'maxConsecutiveNights',
  ]);
});

test('a certificate that is held is renewed by its new date, and is not said to be added without one', async () => {
  const acls = { _id: 'c1', competencyId: 'c1', label: 'ACLS' } as Competency;
  vi.spyOn(rosterService, 'getCompetencies').mockResolvedValue([acls]);
  const grant = vi.spyOn(rosterService, 'grantCompetency').mockResolvedValue(undefined as never);
  // Written in small letters on purpose: "acls" has to find the "ACLS" of the catalogue instead of
  // making a second one.
  const entered = { label: 'acls', requiresRenewal: true, expiresAt: '' };
  await expect(addCompetency('s1', entered, [acls])).rejects.toThrow('already');
  // The refusal has to come before anything is granted.
  expect(grant).not.toHaveBeenCalled();
  await addCompetency('s1', { ...entered, expiresAt: '2028-01-01' }, [acls]);
  expect(grant).toHaveBeenCalledWith('s1', { competencyId: 'c1', expiresAt: '2028-01-01' });
});
