import { expect, test } from 'vitest';
import {
  FEATURE_STATE_REASONS,
  facilityFeatureDetailsOf,
  isFacilitySuperAdmin,
  levelNamed,
} from './facilityFeatures';

const row = { featureKey: 'beds', label: 'Beds', category: 'Clinical', state: 'enabled' };
const reasonOf = (fields: object) => {
  const features = [
    { ...row, ...fields },
    { ...row, featureKey: 'ipd', label: 'Inpatient care' },
  ];
  const { features: read } = facilityFeatureDetailsOf({ data: { features } });
  return FEATURE_STATE_REASONS(read[0]!, read);
};

test('a module says why it stands as it does', () => {
  expect(reasonOf({ isBuilt: false, reason: 'facility_setting' })).toBe('Not available yet.');
  expect(reasonOf({ reason: 'dependency', dependsOn: ['ipd', 'theatre'] })).toBe(
    'Needs Inpatient care, theatre to be enabled first.',
  );
  expect(reasonOf({ reason: 'dependency' })).toBe('Needs another module enabled first.');
  expect(reasonOf({ reason: 'facility_setting', setting: { reason: 'No staff' } })).toBe(
    'Changed by your facility: No staff',
  );
  expect(reasonOf({ reason: 'something_new' })).toBe('');
});

test('only a super admin changes modules, however the role is written', () => {
  const users = [{ role: 'Super-Admin' }, { roles: [{ name: 'SUPERADMIN' }] }, { role: 'admin' }];
  expect(users.map(isFacilitySuperAdmin)).toEqual([true, true, false]);
});

test('a level is called by its scheme, and by its number where nobody knows that', () => {
  const schemes = [{ schemeCode: 'PG', levels: [{ levelValue: 4, levelCode: 'L4', label: 'District' }] }];
  expect(levelNamed(schemes, 'PG', 4)).toBe('L4 · District');
  expect(levelNamed(schemes, 'FJ', 2)).toBe('FJ 2');
});
