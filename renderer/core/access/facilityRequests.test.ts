/*
 * Checks which request screens a facility gets from its type, its parent and its stored features.
 * The session store is replaced by one shared object that each test fills, while the real feature
 * rules run on top of it.
 */
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Must be hoisted: vi.mock is lifted above the imports, and its factory refers to this object.
 */
const facility = vi.hoisted(() => ({
  type: undefined as string | undefined,
  parent: undefined as string | undefined,
  features: undefined as Record<string, string> | undefined,
}));
vi.mock('#core/session/sessionStore', () => ({
  getFacilityType: () => facility.type,
  getParentFacilityId: () => facility.parent,
  getStoredFacilityFeatures: () => facility.features && { features: facility.features },
}));

import { canSeeFacilityRequests, isCateringRequestsOn, isMaintenanceRequestsOn } from './facilityRequests';

beforeEach(() => Object.assign(facility, { type: undefined, parent: undefined, features: undefined }));

test.each([
  // Type, features; maintenance, catering, either.
  ['hospital', undefined, true, true, true],
  ['clinic', undefined, false, false, false],
  ['Clinic', undefined, true, true, true],
  ['hospital', { catering: 'read_only' }, false, true, true],
  ['clinic', { maintenance: 'enabled', catering: 'disabled' }, true, false, true],
  ['Laboratory', { maintenance: 'enabled' }, true, false, false],
])('a %s with %o', (type, features, maintenance, catering, either) => {
  // The parent stays undefined here, which is why "Laboratory" ends with false although its
  // maintenance is on.
  Object.assign(facility, { type, features });
  expect([isMaintenanceRequestsOn(), isCateringRequestsOn(), canSeeFacilityRequests()]).toEqual([
    maintenance,
    catering,
    either,
  ]);
});

test('a laboratory of a hospital asks the hospital’s people', () => {
  Object.assign(facility, { type: 'lab', parent: 'h1' });
  expect(canSeeFacilityRequests()).toBe(true);
});
