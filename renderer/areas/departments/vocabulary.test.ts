import { expect, test } from 'vitest';
import { PLAN_STATUSES } from '#areas/billing/vocabulary';
import { CODE_SET_STATUS_LABELS } from '#areas/facility/vocabulary';
import { departmentScreensFor, ENROLMENT_STATUSES, enrolmentSourceLabel } from './vocabulary';

test('"Active" has the same colour of a patient, a payment plan and a list of codes', () => {
  const colors = [ENROLMENT_STATUSES, PLAN_STATUSES, CODE_SET_STATUS_LABELS].map(of => of.color('active'));
  expect(new Set(colors).size).toBe(1);
});

const keys = (tabs: Record<string, string>, more: object = {}) =>
  departmentScreensFor({ specialtyModule: 'dental', access: { tabs, ...more } }).map(({ key }) => key);

test('members see what their rights reach, whoever manages sees all', () => {
  expect(keys({ specialty: 'view' })).toEqual(['overview', 'queue', 'beds', 'specialty', 'forms', 'reports']);
  expect(keys({ followup: 'edit' })).toContain('referrals');
  expect(keys({ registration: 'none' })).toEqual([]);
  expect(keys({}, { canManageMembers: true })).toHaveLength(11);
  expect(
    departmentScreensFor({ access: { canManageMembers: true } }).map(({ label }) => label),
  ).not.toContain('Specialty');
});

test.each([
  [{ sourceRecordType: 'referral', sourceType: 'external_facility' }, 'Referral (another facility)'],
  [{ sourceRecordType: 'referral', sourceType: 'self' }, 'Referral'],
  [{ sourceRecordType: 'pregnancy', sourceType: 'external_facility' }, 'ANC / pregnancy'],
  [{ sourceRecordType: 'new kind', sourceType: 'outreach' }, 'Outreach'],
  [{ sourceType: 'by boat' }, 'by boat'],
  [undefined, '—'],
])('%j came by: %s', (enrolment, label) => expect(enrolmentSourceLabel(enrolment)).toBe(label));
