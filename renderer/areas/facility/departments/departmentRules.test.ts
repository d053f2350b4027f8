/*
 * Checks the pure rules of the department screens without drawing anything or calling a service.
 * The policy and the request decisions are built through departmentPolicyOf and the decision's
 * written method, so the tests also lean on how those fill in partial records. Between them they
 * follow a policy cell from its saved value through a pending change to the body that is sent.
 */
import { expect, test } from 'vitest';
import { departmentPolicyOf, departmentRequestDecision } from '#core/access/policyRecords';
import { typedList } from '#core/kit/words';
import {
  cellKey,
  decisionText,
  NEW_TEMPLATE,
  policyCells,
  savedCell,
  templateBody,
  withCell,
} from './departmentRules';

const policy = departmentPolicyOf({
  templates: [{ code: 'OPD' }],
  tierPolicy: [{ templateCode: 'OPD', canonicalTier: 3, availability: 'included' }],
  schemePolicy: [{ schemeCode: 'PNG', templateCode: 'OPD', levelValue: 3, availability: 'optional' }],
});
/**
 * Key and tier are the same number here, so 3 can be read as a level of a scheme or as a tier.
 */
const column = (key: number) => ({ key, title: '', hint: '', tier: key });

test('a cell that nobody has set is above the level, or follows its tier', () => {
  const tiers = { organizationType: 'clinic', scheme: '' };
  const png = { organizationType: 'clinic', scheme: 'PNG' };
  // Without a scheme the tier policy answers: tier 3 has an entry, tier 4 has none and comes out
  // as unavailable.
  expect([3, 4].map(key => savedCell(policy, tiers, 'OPD', column(key)))).toEqual([
    'included',
    'unavailable',
  ]);
  // Under a scheme, level 4 has no entry and gives an empty string, which is not the same as
  // unavailable.
  expect([3, 4].map(key => savedCell(policy, png, 'OPD', column(key)))).toEqual(['optional', '']);
});

test('what is set back is no change, and an override that is taken away is sent as none', () => {
  // The code contains a space on purpose: the key "SPORTS MED 3" must still split into "SPORTS
  // MED" and 3.
  const cell = cellKey('SPORTS MED', 3);
  const changed = withCell(new Map(), cell, { value: '', saved: 'optional' });
  expect(policyCells(changed, { organizationType: 'clinic', scheme: 'PNG' })).toEqual([
    { templateCode: 'SPORTS MED', levelValue: 3, organizationType: 'clinic', availability: null },
  ]);
  // Choosing the saved value again removes the entry, so the map is empty and nothing is left to
  // send.
  expect(withCell(changed, cell, { value: 'optional', saved: 'optional' }).size).toBe(0);
});

test('an empty prefix is not sent, and lists lose their gaps', () => {
  expect(typedList(' opd, ,specialist_opd,')).toEqual(['opd', 'specialist_opd']);
  expect(templateBody(NEW_TEMPLATE)).not.toHaveProperty('registrationPrefix');
  expect(templateBody({ ...NEW_TEMPLATE, registrationPrefix: ' SPM ' })).toMatchObject({
    registrationPrefix: 'SPM',
  });
});

test('an approval says what still keeps the department off', () => {
  // Each answer names only some fields; the limit case still reads blockedBy.length, so written
  // has to supply a list for it.
  const said = (answer: object) =>
    decisionText(true, departmentRequestDecision.written({ kind: 'department', ...answer }));
  expect(said({ switchedOn: true })).toBe('Request approved. The department is now switched on.');
  expect(said({ blockedBy: ['Research', 'Catering'] })).toContain('It still needs Research, Catering —');
  expect(said({ limitReached: true })).toContain('at its department limit');
  expect(decisionText(true, departmentRequestDecision.written({ kind: 'limit' }))).toBe('Request approved.');
});
