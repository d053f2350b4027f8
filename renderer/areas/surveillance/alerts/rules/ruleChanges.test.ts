/*
 * Checks which fields ruleChanges sends when single values of one stored rule are changed in its
 * form.
 */
import { expect, test } from 'vitest';
import { surveillanceAlertRuleOf } from '../../services/surveillanceAlertRule';
import { ruleChanges } from './ruleChanges';
import { formOfRule } from './ruleRules';

/**
 * Has a percentage but no absolute threshold, and a silence without an end, so the cases below
 * also show what is sent for values that are missing.
 */
const rule = surveillanceAlertRuleOf({
  _id: 'r',
  indicatorId: 'i',
  geographyLevel: 'district',
  geographyCode: 'MPL',
  severity: 'alert',
  thresholdPercent: 150,
  suppression: { enabled: true, startDate: '2026-05-01', reason: 'Campaign' },
});
const before = formOfRule(rule);

// Fields that belong together go together: a new percentage also names the other threshold as
// null, and a new reason brings the whole silence along.
test.each([
  [{}, {}],
  [{ severity: 'critical' }, { severity: 'critical' }],
  [{ thresholdPercent: '200' }, { thresholdPercent: 200, thresholdValue: null }],
  [
    { triggerType: 'absolute', thresholdValue: '5' },
    { thresholdPercent: null, thresholdValue: 5 },
  ],
  [{ geographyCode: 'NCD' }, { geographyLevel: 'district', geographyCode: 'NCD' }],
  [{ suppressionEnabled: false }, { suppressionEnabled: false }],
  [
    { suppressionReason: 'Census' },
    {
      suppressionEnabled: true,
      suppressionStartDate: '2026-05-01',
      suppressionEndDate: null,
      plannedEventLabel: null,
      suppressionReason: 'Census',
    },
  ],
])('of a changed rule %o is sent as %o', (changes, sent) => {
  expect(ruleChanges({ ...before, ...changes }, before, rule)).toEqual(sent);
});
