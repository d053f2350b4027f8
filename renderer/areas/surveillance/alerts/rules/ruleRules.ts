import { dayAndMonth, parseDay } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import type { Suppression, SurveillanceAlertRule } from '../../services/surveillanceAlertRule';
import { GEOGRAPHY_LEVELS, type GeographyLevel } from '../../services/surveillanceScope';
import { countText } from '../../shared/counts';
import { formatSurveillanceDate } from '../../shared/surveillanceDates';

export const ALERT_SEVERITIES = ['watch', 'alert', 'critical'] as const;

/** The widest level first: nobody makes rules for more than they see. */
export const GEOGRAPHY_LEVEL_RANKS: Readonly<Record<GeographyLevel, number>> = {
  country: 0,
  region: 1,
  district: 2,
  facility: 3,
};
export const levelsWithin = (own: GeographyLevel): GeographyLevel[] =>
  GEOGRAPHY_LEVELS.filter(level => GEOGRAPHY_LEVEL_RANKS[level] >= GEOGRAPHY_LEVEL_RANKS[own]);

/** Whether a rule watches no more than somebody sees. */
export const isWithin = ({ geographyLevel }: SurveillanceAlertRule, own: GeographyLevel): boolean =>
  levelsWithin(own).some(level => level === geographyLevel);

/** What a new rule begins with. Numbers are texts, as they are typed. */
export const ALERT_RULE_DEFAULTS = {
  programCode: '',
  indicatorId: '',
  geographyLevel: 'country',
  geographyCode: '',
  severity: 'alert',
  triggerType: 'percent',
  thresholdPercent: '150',
  thresholdValue: '',
  baselineWindowDays: '30',
  seasonalWindowWeeks: '52',
  useSeasonalAdjustment: true,
  suppressionEnabled: false,
  suppressionStartDate: '',
  suppressionEndDate: '',
  plannedEventLabel: '',
  suppressionReason: '',
};
export type AlertRuleForm = typeof ALERT_RULE_DEFAULTS;

const typed = (value: number | undefined) => (value === undefined ? '' : String(value));

export function formOfRule(rule: SurveillanceAlertRule): AlertRuleForm {
  const { suppression, thresholdValue } = rule;
  return {
    programCode: rule.programCode,
    indicatorId: rule.indicatorId,
    geographyLevel: rule.geographyLevel || 'country',
    geographyCode: rule.geographyCode,
    severity: rule.severity,
    triggerType: thresholdValue === undefined ? 'percent' : 'absolute',
    thresholdPercent: typed(rule.thresholdPercent),
    thresholdValue: typed(thresholdValue),
    baselineWindowDays: String(rule.baselineWindowDays ?? 30),
    seasonalWindowWeeks: String(rule.seasonalWindowWeeks ?? 52),
    useSeasonalAdjustment: rule.useSeasonalAdjustment,
    suppressionEnabled: suppression.enabled,
    suppressionStartDate: suppression.startDate,
    suppressionEndDate: suppression.endDate,
    plannedEventLabel: suppression.plannedEventLabel,
    suppressionReason: suppression.reason,
  };
}

export function checkRule(form: AlertRuleForm): Partial<Record<keyof AlertRuleForm, string>> {
  const { suppressionStartDate: from, suppressionEndDate: to } = form;
  return {
    ...(!form.indicatorId && { indicatorId: 'Select an indicator.' }),
    ...(form.triggerType === 'percent' &&
      !form.thresholdPercent.trim() && { thresholdPercent: 'Enter a threshold %' }),
    ...(form.triggerType === 'absolute' &&
      !form.thresholdValue.trim() && { thresholdValue: 'Enter an absolute count.' }),
    ...(form.geographyLevel !== 'country' &&
      !form.geographyCode && { geographyCode: `Choose the ${form.geographyLevel}.` }),
    ...(form.suppressionEnabled &&
      from &&
      to &&
      to < from && { suppressionEndDate: 'This is before its start.' }),
  };
}

/**
 * What is sent of a rule. An update changes only what it names, so what the edited rule had and this form has no more is
 * taken back by name: a silence that was switched off would else go on.
 */
export function ruleBody(form: AlertRuleForm, edited?: SurveillanceAlertRule) {
  const isNational = form.geographyLevel === 'country';
  const isPercent = form.triggerType === 'percent';
  const given = (text: string) => text || (edited ? null : undefined);
  return {
    indicatorId: form.indicatorId,
    geographyLevel: form.geographyLevel,
    geographyCode: isNational ? (edited?.geographyCode ? null : undefined) : form.geographyCode || undefined,
    severity: form.severity,
    baselineWindowDays: typedNumber(form.baselineWindowDays) || 30,
    seasonalWindowWeeks: typedNumber(form.seasonalWindowWeeks) || 52,
    useSeasonalAdjustment: form.useSeasonalAdjustment,
    ...(isPercent
      ? {
          thresholdPercent: typedNumber(form.thresholdPercent),
          ...(edited?.thresholdValue !== undefined && { thresholdValue: null }),
        }
      : {
          thresholdValue: typedNumber(form.thresholdValue),
          ...(edited?.thresholdPercent !== undefined && { thresholdPercent: null }),
        }),
    ...(form.suppressionEnabled
      ? {
          suppressionEnabled: true,
          suppressionStartDate: given(form.suppressionStartDate),
          suppressionEndDate: given(form.suppressionEndDate),
          plannedEventLabel: given(form.plannedEventLabel),
          suppressionReason: given(form.suppressionReason),
        }
      : edited?.suppression.enabled && { suppressionEnabled: false }),
  };
}

/** Whether a rule raises nothing on a day; both ends belong to its silence, and a missing one is open. */
export const isSuppressed = ({ enabled, startDate, endDate }: Suppression, day: string): boolean =>
  enabled && (!startDate || startDate <= day) && (!endDate || endDate >= day);

const dayOf = (text: string, withYear = true) => {
  const date = parseDay(text);
  if (!date) return text;
  const day = dayAndMonth(date);
  return withYear ? `${day} ${date.getFullYear()}` : day;
};

/** Until when nobody is warned: of a silence without an end nobody would ever hear again. */
export function silenceText({ startDate, endDate }: Pick<Suppression, 'startDate' | 'endDate'>): string {
  if (!endDate)
    return `Nobody is warned ${startDate ? `from ${dayOf(startDate)} on` : 'from now on'}, without an end`;
  if (!startDate) return `Nobody is warned until ${dayOf(endDate)}`;
  return `Nobody is warned from ${dayOf(startDate, startDate.slice(0, 4) !== endDate.slice(0, 4))} to ${dayOf(endDate)}`;
}

export const formatCount = countText;
export const formatRuleDate = (value: string | undefined): string => formatSurveillanceDate(value, 'short');

export interface CaseDay {
  date?: string;
  /** Null where nobody reported. */
  count: number | null;
}

/** What a threshold means in cases, by the days that are known: from how many it fires, and how often it would have. */
export function ruleEffect(form: AlertRuleForm, days: readonly CaseDay[]) {
  const told = days.flatMap(({ count }) => (count === null ? [] : [count]));
  const usual = told.reduce((sum, count) => sum + count, 0) / Math.max(1, told.length);
  const isPercent = form.triggerType === 'percent';
  const threshold = typedNumber(isPercent ? form.thresholdPercent : form.thresholdValue);
  if (threshold === undefined || told.length === 0) return { usual, told: told.length };
  const from = Math.max(1, isPercent ? Math.ceil(usual * (1 + threshold / 100)) : Math.ceil(threshold));
  return { usual, told: told.length, from, fired: told.filter(count => count >= from).length };
}
