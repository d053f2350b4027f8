/*
 * Tests the rules that decide when matches may go to screening and how wide a funnel bar is. The
 * cases start from one trial, definition and run that pass, and each row changes one thing, so its
 * message points to one check.
 */
import { expect, test } from 'vitest';
import { newCriterion } from '../services/cohortCriteria';
import { type CohortRun, trialOf } from '../services/researchRecords';
import { barWidth, sendingBlocked } from './cohortRules';

const definition = { inclusionLogic: 'all' as const, inclusion: [newCriterion('age')], exclusion: [] };
const version = { id: 'c1', version: 1, status: 'approved', definition };
const approved = { id: 't1', status: 'recruiting', criteria: version, approvedCriteria: version };
/**
 * The cast allows a run with just the one field that `sendingBlocked` reads.
 */
const releasable = { identitiesReleasable: true } as CohortRun;
const run = { result: releasable, of: definition };
const edited = { ...definition, exclusion: [newCriterion('pregnancy')] };

test.each([
  ['all is well', {}, { definition, run }, undefined],
  ['a draft', { criteria: { ...version, id: 'c2', status: 'draft' } }, { definition, run }, /Approve/],
  ['edited since', {}, { definition: edited, run }, /not saved/],
  ['paused', { status: 'paused' }, { definition, run }, /must be recruiting/],
  ['never counted', {}, { definition, run: undefined }, /Run the approved/],
  ['counted with other criteria', {}, { definition, run: { ...run, of: edited } }, /Run the approved/],
])('only the counted matches of the approved criteria go to screening: %s', (_, fields, cohort, blocked) => {
  // The row's fields are spread last and so replace those of the approved trial.
  const found = sendingBlocked({ trial: trialOf({ ...approved, ...fields }), ...cohort });
  if (blocked) expect(found).toMatch(blocked);
  else expect(found).toBeUndefined();
});

test('the width of a bar tells nothing of a number that is withheld', () => {
  // Of 200, a count of 1 would be 0.5 per cent and is raised to 2, and 50 gives 25. A null count
  // gets the fixed 4.
  const base = { count: 200, display: '200' };
  expect(barWidth({ count: null, display: 'Fewer than 10' }, base)).toBe(4);
  expect(barWidth({ count: 1, display: '1' }, base)).toBe(2);
  expect(barWidth({ count: 50, display: '50' }, base)).toBe(25);
});
