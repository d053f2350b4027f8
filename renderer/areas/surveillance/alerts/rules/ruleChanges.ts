import type { Fields } from '#core/kit/answers';
import { changesOf } from '../../services/changesOf';
import type { SurveillanceAlertRule } from '../../services/surveillanceAlertRule';
import { type AlertRuleForm, ruleBody } from './ruleRules';

const TOGETHER = [
  ['geographyLevel', 'geographyCode'],
  ['thresholdPercent', 'thresholdValue'],
  [
    'suppressionEnabled',
    'suppressionStartDate',
    'suppressionEndDate',
    'plannedEventLabel',
    'suppressionReason',
  ],
];

/** What is sent of a changed rule. Of the two thresholds the one that the form doesn't have is taken back. */
export function ruleChanges(
  form: AlertRuleForm,
  before: AlertRuleForm,
  edited: SurveillanceAlertRule,
): Fields {
  const bodyOf = (each: AlertRuleForm): Fields => ({
    thresholdPercent: null,
    thresholdValue: null,
    ...ruleBody(each, edited),
  });
  return changesOf(bodyOf(form), bodyOf(before), TOGETHER);
}
