/*
 * Checks the form's rules as plain functions, without drawing anything: what is sent, what stays
 * stored, and who gets which role in a team.
 */
import { expect, test } from 'vitest';
import { BLANK_TRIAL, buildTrialPayload, lacksRole, nextRole, stillKept } from './trialForm';

/**
 * The least a trial needs; everything else keeps its blank value, so each test sets only what it
 * is about.
 */
const named = { ...BLANK_TRIAL, title: 'T', protocolNumber: 'P' };

test('an emptied sponsor clears the stored one, and a new trial sends none', () => {
  expect(buildTrialPayload(named, true)).not.toHaveProperty('sponsor');
  expect(buildTrialPayload(named, false)).toMatchObject({ sponsor: '' });
});

test('numbers and names are sent as such, and nothing empty between two commas', () => {
  const form = { ...named, enrolmentTarget: 25, alertDepartments: ' Diabetes clinic, ,General OPD ' };
  expect(buildTrialPayload(form, true)).toMatchObject({
    enrolmentTarget: 25,
    alertDepartments: ['Diabetes clinic', 'General OPD'],
  });
  // Unlike the emptied sponsor above, an empty target is left out even when an existing trial is
  // changed.
  expect(buildTrialPayload(named, false)).not.toHaveProperty('enrolmentTarget');
});

test('who empties a date is told that it stays', () => {
  expect(stillKept(named, { ...named, recruitmentCloses: '2027-01-01' })).toEqual([
    'the day on which recruitment closes',
  ]);
});

test('a team has one principal investigator first, and again after they have left', () => {
  const member = { userId: '1', name: 'A', studyRole: 'pi' };
  // In the third case the only member is a coordinator, so the place of principal investigator is
  // free again.
  expect([nextRole([]), nextRole([member]), nextRole([{ ...member, studyRole: 'coordinator' }])]).toEqual([
    'pi',
    'coordinator',
    'pi',
  ]);
});

test('a place in the study team promises nothing that the account may not do', () => {
  // Called without roles, this gives an empty list, which counts as unknown and yields no
  // complaint, as the last line expects.
  const member = (studyRole: string, ...roles: string[]) => ({ userId: 'u', name: 'Ana', studyRole, roles });
  expect(lacksRole(member('pi', 'Research Coordinator'))).toMatch(/the role Principal investigator first/);
  expect(lacksRole(member('coordinator', 'doctor'))).toBeDefined();
  // Hyphens and capitals are evened out before comparing, and one fitting role among several is
  // enough.
  expect(lacksRole(member('coordinator', 'doctor', 'research-coordinator'))).toBeUndefined();
  expect(lacksRole(member('pi'))).toBeUndefined();
});
