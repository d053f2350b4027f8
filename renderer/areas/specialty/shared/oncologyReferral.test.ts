/*
 * Checks how a patient's referrals are reduced to one state, how the department for cancer is
 * recognised, and how a body mass index is calculated and banded. The referral cases differ in
 * status, date and department, so each expectation isolates one rule of precedence.
 */
import { expect, test } from 'vitest';
import { addDays, today } from '#core/kit/dates';
import { bmiBand, bmiOf } from './bmiBand';
import { oncologyDepartmentOf, oncologyReferralState } from './oncologyReferral';

const cancer = { id: 'onc', name: 'Tumour Unit' };
const sent = (status: string, sentAt: string, more: object = {}) => ({
  patientId: 'p1',
  toDepartmentId: 'onc',
  status,
  sentAt,
  ...more,
});

// Referrals are sorted newest first, then searched for an accepted one, then for one that is not
// closed. January's accepted referral therefore beats May's open one, and May's open one beats
// June's completed one.
test('an accepted referral counts before a newer open one, and closed ones only tell of the past', () => {
  const accepted = sent('accepted', '2026-01-01');
  const open = sent('sent', '2026-05-01');
  const [old, late] = [sent('declined', '2026-02-01'), sent('completed', '2026-06-01')];
  expect(oncologyReferralState([open, accepted], 'p1', cancer)).toEqual({
    state: 'accepted',
    referral: accepted,
  });
  expect(oncologyReferralState([late, open], 'p1', cancer)).toEqual({ state: 'open', referral: open });
  // With closed ones alone the state is none, yet the newest is still handed back; another
  // patient's referral is filtered out before that.
  expect(oncologyReferralState([old, late], 'p1', cancer)).toEqual({ state: 'none', referral: late });
  expect(oncologyReferralState([accepted], 'p2', cancer)).toEqual({ state: 'none', referral: undefined });
});

test('without a department’s identifier its name tells', () => {
  // The empty identifier makes the rule fall back to the name: the first speaks of cancer, the
  // second equals the department's name once case and outer spaces are dropped.
  const named = (toDepartmentName: string) =>
    oncologyReferralState([sent('sent', '', { toDepartmentId: '', toDepartmentName })], 'p1', cancer).state;
  expect([named('Regional Cancer Centre'), named('tumour unit '), named('Surgery')]).toEqual([
    'open',
    'open',
    'none',
  ]);
  // Its identifier counts more than what it is called.
  const other = sent('sent', '', { toDepartmentId: 'x', toDepartmentName: 'Cancer Clinic' });
  expect(oncologyReferralState([other], 'p1', cancer).state).toBe('none');
});

test('the department for cancer is known by its specialty before its name', () => {
  const [byName, byKey] = [
    { name: 'Breast cancer screening' },
    { name: 'Ward 9', specialtyModule: 'oncology' },
  ];
  // The department with the fitting name stands first in the list, so this fails if names and
  // specialties are searched in one pass.
  expect(oncologyDepartmentOf([byName, byKey])).toBe(byKey);
  expect(oncologyDepartmentOf([{ name: 'Surgery' }, byName])).toBe(byName);
  expect(oncologyDepartmentOf([{ name: 'Surgery' }])).toBeUndefined();
});

// 18.5, 25 and 30 are lower limits that belong to the band they open; an index of 0 gets no band.
test.each([
  [18.5, 'healthy weight'],
  [25, 'overweight'],
  [30, 'obese'],
  [18.4, 'underweight'],
  [0, undefined],
])('a body mass index of %s is %s', (bmi, label) => expect(bmiBand(bmi, '1980-05-12')?.label).toBe(label));

// The birthday is counted back from today, because a fixed date would one day belong to an adult.
test('a child’s body mass index has no band of adults', () =>
  expect(bmiBand(16, addDays(today(), -9 * 365))).toBeUndefined());

// 70 / 1.75² is 22.857, rounded to one decimal; without a height there is no index.
test('70 kg at 175 cm is 22.9', () => expect([bmiOf(70, 175), bmiOf(70, null)]).toEqual([22.9, undefined]));
