/** The page origin's key-value storage under the application's prefix, kept apart for each facility. */

export const PREFIX = 'velto_';

/** Keys that hold a session, a setting or unsent work: clearing cached copies must spare them. */
const PROTECTED = [
  'auth_token',
  'auth_user',
  'refresh_token',
  'facility_id',
  'cache_version',
  'currency',
  'facility_type',
  'birth_management',
  'notif_task_statuses',
  'nurse_task_statuses',
  'reports_thresholds',
  'sync_queue',
  'pending_patient_photos',
];

const TRIMMED_COLLECTIONS = [
  'appointments',
  'patients',
  'staff',
  'invoices',
  'beds',
  'departments',
  'emergency',
  'orders',
  'medications',
  'stock-inventory',
  'controlled-logs',
  'dispensing-queue',
  'billing',
  'advance-deposits',
  'charge-items',
  'credit-notes',
  'write-offs',
  'payment-plans',
  'fee-schedule',
  'invoice-payers',
  'lab-requests',
  'lab-specimens',
  'lab-observations',
  'lab-results',
  'lab-equipment',
  'lab-inventory',
  'lab-billing',
  'lab-patients',
  'lab-samples',
  'lab-diagnostic-reports',
];
const RESPONSE_TIMES = `${PREFIX}response_times`;

let facilityIdGetter: (() => string | null | undefined) | null = null;

export function setFacilityIdGetter(getter: unknown): void {
  facilityIdGetter = typeof getter === 'function' ? (getter as typeof facilityIdGetter) : null;
}

let borrowedFacility: string | null = null;

/** Works on the copies of another facility: a queued write may arrive long after its author has moved on. */
export function inFacility<T>(facility: string, work: () => T): T {
  borrowedFacility = facility;
  try {
    return work();
  } finally {
    borrowedFacility = null;
  }
}

export function currentFacility(): string | null {
  if (borrowedFacility) return borrowedFacility;
  try {
    return facilityIdGetter?.() || null;
  } catch {
    return null;
  }
}

export function scopedKey(name: string): string {
  const facility = currentFacility();
  return facility ? `${PREFIX}${facility}_${name}` : PREFIX + name;
}

export function isProtected(key: string): boolean {
  const rest = key.slice(PREFIX.length);
  return PROTECTED.some(part => rest.includes(part));
}

export function readKey(key: string): unknown {
  try {
    const text = localStorage.getItem(key);
    return text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function removeKey(key: string): boolean {
  try {
    localStorage.removeItem(key);
    return true;
  } catch {
    return false;
  }
}

export function ownKeys(): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place) ?? '');
    return keys.filter(key => key.startsWith(PREFIX));
  } catch {
    return [];
  }
}

const isFull = (error: unknown) =>
  ['QuotaExceededError', 'NS_ERROR_DOM_QUOTA_REACHED'].includes((error as Error | null)?.name ?? '');

/** Stores a text; "full" when the storage has no room for it. */
function store(key: string, text: string): boolean | 'full' {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch (error) {
    return isFull(error) ? 'full' : false;
  }
}

/** Stores JSON; a full storage gives up old answers first, as the server has them all, then tails of lists. */
export function writeText(key: string, text: string): boolean {
  return storeMakingRoom(key, text, true);
}

export function writeKey(key: string, value: unknown): boolean {
  return writeText(key, JSON.stringify(value ?? null));
}

/** Stores an answer and its time. To make room for one, only older answers go. */
export function writeResponse(key: string, text: string): boolean {
  if (!storeMakingRoom(key, text, false)) return false;
  store(RESPONSE_TIMES, JSON.stringify({ ...responseTimes(), [key]: Date.now() }));
  return true;
}

const responseTimes = () => (readKey(RESPONSE_TIMES) ?? {}) as Record<string, number>;

function storeMakingRoom(key: string, text: string, mayTrim: boolean): boolean {
  let stored = store(key, text);
  if (stored !== 'full') return stored;
  const before: [key: string, text: string][] = [];
  const textOf = (other: string) => localStorage.getItem(other) ?? '';

  const times = responseTimes();
  const answers = ownKeys().filter(other => other !== key && other.includes('_rc_'));
  answers.sort((a, b) => (times[a] ?? 0) - (times[b] ?? 0));
  let freed = 0;
  for (const [place, answer] of answers.entries()) {
    const old = textOf(answer);
    before.push([answer, old]);
    removeKey(answer);
    freed += old.length;
    if (freed < text.length && place < answers.length - 1) continue;
    stored = store(key, text);
    if (stored !== 'full') return stored;
  }

  if (mayTrim) {
    for (const collection of TRIMMED_COLLECTIONS.map(scopedKey)) {
      const shorter = collection === key ? undefined : trimmed(readKey(collection));
      if (!shorter) continue;
      before.push([collection, textOf(collection)]);
      store(collection, JSON.stringify(shorter));
    }
    if (store(key, text) === true) return true;
  }
  // It would not fit anyway, so nothing is given up for it.
  for (const [other, old] of before) store(other, old);
  return false;
}

/** A long list without the last 30 % of what the server has; records still to be sent all stay. */
function trimmed(list: unknown): unknown[] | undefined {
  if (!Array.isArray(list) || list.length <= 10) return undefined;
  const others = list.filter(item => !item?._isLocal);
  return [...list.filter(item => item?._isLocal), ...others.slice(0, Math.ceil(others.length * 0.7))];
}
