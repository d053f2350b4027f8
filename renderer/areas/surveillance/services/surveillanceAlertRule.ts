import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** A time in which a rule raises nothing; an end that is missing is open. */
export interface Suppression {
  enabled: boolean;
  startDate: string;
  endDate: string;
  plannedEventLabel: string;
  reason: string;
}

/** It is sent flat and comes back as a record: a change that still waits here holds both. */
function suppressionOf(rule: Fields): Suppression {
  const own = inside(rule.suppression);
  const given = (flat: unknown, nested: unknown) => asText(firstOf(flat, nested)).slice(0, 200);
  return {
    enabled: (rule.suppressionEnabled ?? own.enabled) === true,
    startDate: given(rule.suppressionStartDate, own.startDate).slice(0, 10),
    endDate: given(rule.suppressionEndDate, own.endDate).slice(0, 10),
    plannedEventLabel: given(rule.plannedEventLabel, own.plannedEventLabel),
    reason: given(rule.suppressionReason, own.reason),
  };
}

/** What screens know of a rule that raises alerts, and under which names the server sends it. */
export const SURVEILLANCE_ALERT_RULE = {
  indicatorId: reference('indicatorId', 'indicator'),
  indicatorName: text('indicator.name'),
  indicatorCode: text('indicator.code'),
  programName: text('indicator.program.name'),
  programCode: text('indicator.program.code'),
  /** country, region, district, facility */
  geographyLevel: code('geographyLevel'),
  geographyCode: text('geographyCode'),
  /** watch, alert, critical */
  severity: code('severity'),
  /** Cases a day. */
  thresholdValue: number('thresholdValue'),
  /** Above the baseline. */
  thresholdPercent: number('thresholdPercent'),
  baselineWindowDays: number('baselineWindowDays'),
  seasonalWindowWeeks: number('seasonalWindowWeeks'),
  useSeasonalAdjustment: flag('useSeasonalAdjustment'),
  isEnabled: flag('isEnabled'),
  suppression: suppressionOf,
};

export const surveillanceAlertRuleOf = recordReader('rule', SURVEILLANCE_ALERT_RULE, 'alertRules');
export type SurveillanceAlertRule = RecordBy<typeof surveillanceAlertRuleOf>;
