import { writeKey } from './roomyStorage';
import { isProtected, ownKeys, PREFIX, readKey, removeKey, VERSION, VERSION_KEY } from './scopedStorage';

const ORPHANS = [
  'patients',
  'departments',
  'staff',
  'appointments',
  'invoices',
  'beds',
  'wards',
  'emergency',
  'orders',
  'medications',
  'allocations',
  'transfers',
  'doctors',
  'admissions',
  'visits',
  'payments',
  'prescriptions',
  'sync_queue',
  'sync_failures',
  'stock-inventory',
  'controlled-logs',
  'dispensing-queue',
  'billing',
  'lab-requests',
  'lab-specimens',
  'lab-observations',
  'lab-results',
  'lab-equipment',
  'lab-inventory',
  'lab-billing',
  'lab-patients',
];

const removeWhere = (concerns: (key: string) => boolean) => ownKeys().filter(concerns).forEach(removeKey);

/** Removes everything of this application, sessions included. */
export const clearAll = (): void => removeWhere(() => true);

export const clearFacilityData = (facilityId: string): void =>
  removeWhere(key => facilityId !== '' && key.startsWith(`${PREFIX}${facilityId}_`));

/** Removes the copies of every facility; sessions, their settings and unsent work stay. */
export const clearAllCachedData = (): void => removeWhere(key => !isProtected(key));

/** Removes the copies of some answers: those whose address `concerns`. */
export const clearCachedAnswers = (concerns: (address: string) => boolean): void =>
  removeWhere(key => {
    const at = key.indexOf('_rc_');
    return at >= 0 && concerns(key.slice(at + 4));
  });

/** Removes lists that were stored while no facility was known; nothing would ever read them again. */
export function clearUnscopedOrphans(): void {
  for (const name of ORPHANS) {
    if (!isProtected(PREFIX + name)) removeKey(PREFIX + name);
    removeKey(`${PREFIX}deleted_${name}`);
  }
}

/** Copies in an older layout are not converted but fetched again. */
export function resetOldLayout(): void {
  if (readKey(VERSION_KEY) === VERSION) return;
  clearAllCachedData();
  writeKey(VERSION_KEY, VERSION);
}
