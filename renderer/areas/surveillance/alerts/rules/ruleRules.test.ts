/*
 * Checks the rules behind the editor without drawing anything: when a rule is silent, what is sent
 * of it, how a silence is worded, and what a threshold means in cases.
 */
import { expect, test } from 'vitest';
import { surveillanceAlertRuleOf } from '../../services/surveillanceAlertRule';
import {
  ALERT_RULE_DEFAULTS,
  formOfRule,
  isSuppressed,
  levelsWithin,
  ruleBody,
  ruleEffect,
  silenceText,
} from './ruleRules';

/**
 * The cases lie on this day and right beside it, because both ends of a silence still belong to
 * it.
 */
const TODAY = '2026-12-31';

test.each([
  [{ enabled: true, startDate: TODAY }, true],
  [{ enabled: true, endDate: '2026-12-30' }, false],
  [{ enabled: true, endDate: TODAY }, true],
  [{ enabled: true }, true],
  [{ enabled: true, startDate: '2027-01-01' }, false],
  [{ enabled: false, startDate: TODAY }, false],
])('a rule with %o is silent today: %s', (suppression, silent) => {
  const rule = surveillanceAlertRuleOf({ id: '1', suppression });
  expect(isSuppressed(rule.suppression, TODAY)).toBe(silent);
});

test('a new rule sends only what it has, and a national one no area', () => {
  const form = { ...ALERT_RULE_DEFAULTS, indicatorId: 'i1', geographyCode: 'MPL', baselineWindowDays: '0' };
  // JSON leaves out undefined fields, so this compares what a request would carry. The '0' days
  // and the empty weeks become 30 and 52, and 'MPL' is dropped because the level is country.
  expect(JSON.parse(JSON.stringify(ruleBody({ ...form, seasonalWindowWeeks: '' })))).toEqual({
    indicatorId: 'i1',
    geographyLevel: 'country',
    severity: 'alert',
    baselineWindowDays: 30,
    seasonalWindowWeeks: 52,
    useSeasonalAdjustment: true,
    thresholdPercent: 150,
  });
});

test('what an edited rule has no more is taken back by name', () => {
  const rule = surveillanceAlertRuleOf({
    id: '1',
    indicatorId: 'i1',
    geographyLevel: 'district',
    geographyCode: 'MPL',
    thresholdValue: 25,
    suppression: { enabled: true, endDate: '2027-02-14' },
  });
  // The stored rule has a district, an absolute 25 and a silence; the form gives up all three, and
  // each must be named in what is sent.
  const form = { ...formOfRule(rule), suppressionEnabled: false, geographyLevel: 'country' };
  expect(ruleBody({ ...form, triggerType: 'percent', thresholdPercent: '80' }, rule)).toMatchObject({
    suppressionEnabled: false,
    geographyCode: null,
    thresholdValue: null,
    thresholdPercent: 80,
  });
});

test('a silence says until when, and that it has no end', () => {
  const text = (startDate: string, endDate: string) => silenceText({ startDate, endDate });
  expect(text('2027-02-01', '2027-02-14')).toBe('Nobody is warned from 1 Feb to 14 Feb 2027');
  // The start tells its year only where it differs from that of the end.
  expect(text('2026-12-20', '2027-01-04')).toBe('Nobody is warned from 20 Dec 2026 to 4 Jan 2027');
  expect(text('', '')).toBe('Nobody is warned from now on, without an end');
});

test('a percentage is shown as the cases that it stands for; days without reports count for nothing', () => {
  const days = [4, 6, null, 5, 12].map(count => ({ count }));
  const form = { ...ALERT_RULE_DEFAULTS, thresholdPercent: '50' };
  // Four days are told: 27 / 4 = 6.75. Half as much again is 10.125, rounded up to 11, which only
  // the 12 reaches.
  expect(ruleEffect(form, days)).toEqual({ usual: 6.75, told: 4, from: 11, fired: 1 });
  // From 5 cases on, the days with 6, 5 and 12 count; a day that just meets the limit fires.
  expect(ruleEffect({ ...form, triggerType: 'absolute', thresholdValue: '5' }, days)).toMatchObject({
    fired: 3,
  });
  // Without a threshold the average remains, but there is no limit and no number of alerts.
  expect(ruleEffect({ ...form, thresholdPercent: '' }, days)).toEqual({ usual: 6.75, told: 4 });
});

test('levels within an area', () => {
  expect(levelsWithin('district')).toEqual(['district', 'facility']);
});
