import { writeText } from '#core/cache/roomyStorage';

/** The pages' sessions, each under its own word; '' means unscoped. */
export type SessionScope =
  | ''
  | 'admin'
  | 'doctor'
  | 'nurse'
  | 'pharmacy'
  | 'laboratory'
  | 'radiology'
  | 'department'
  | 'catering'
  | 'maintenance'
  | 'research'
  | 'surveillance';

const FACILITY_KEYS = [
  'velto_facility_id',
  'velto_facility_type',
  'velto_facility_name',
  'velto_birth_management',
  'velto_death_management',
  'velto_currency',
  'velto_parent_facility_id',
  'velto_tax_rate',
  'velto_laboratory_id',
  'velto_facility_country',
  'velto_facility_country_code',
  'velto_facility_lat',
  'velto_facility_lng',
  'velto_facility_features',
] as const;

const SESSION_KEYS = ['velto_auth_token', 'velto_auth_user', ...FACILITY_KEYS] as const;

export type SessionKey = (typeof SESSION_KEYS)[number];

/** Which keys each operation on a whole session touches. */
export const keySets = {
  all: SESSION_KEYS,
  facility: FACILITY_KEYS,
  copied: [
    'velto_auth_token',
    'velto_auth_user',
    'velto_facility_id',
    'velto_facility_type',
    'velto_facility_name',
    'velto_birth_management',
    'velto_death_management',
    'velto_currency',
    'velto_facility_country_code',
    'velto_facility_features',
  ],
  /** Coming back to sign-in from a dashboard. */
  scoped: [
    'velto_auth_token',
    'velto_auth_user',
    'velto_facility_id',
    'velto_facility_type',
    'velto_facility_name',
    'velto_birth_management',
    'velto_currency',
    'velto_parent_facility_id',
    'velto_tax_rate',
    'velto_laboratory_id',
    'velto_facility_country_code',
    'velto_facility_features',
  ],
  /** Signing out: the currency stays, so that amounts read alike until the next facility is chosen. */
  session: [
    'velto_auth_token',
    'velto_auth_user',
    'velto_facility_id',
    'velto_facility_type',
    'velto_facility_name',
    'velto_birth_management',
    'velto_death_management',
    'velto_parent_facility_id',
    'velto_laboratory_id',
    'velto_facility_features',
  ],
  selection: [
    'velto_facility_id',
    'velto_facility_type',
    'velto_facility_name',
    'velto_birth_management',
    'velto_death_management',
    'velto_parent_facility_id',
    'velto_facility_features',
  ],
} satisfies Record<string, readonly SessionKey[]>;

let currentScope: SessionScope = '';

/** Each page sets its word once, before it restores or starts a session. */
export function setSessionScope(scope?: SessionScope | null): void {
  currentScope = scope || '';
}

export const getSessionScope = (): SessionScope => currentScope;

export function storageKey(key: SessionKey, scope: string = currentScope): string {
  return scope ? `${key}_${scope}` : key;
}

const lastActiveKey = () => `velto_last_active_${currentScope || 'default'}`;

/** Runs a piece of work on the storage; a page works on without it when the platform refuses. */
function guarded<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

export const readKey = (key: SessionKey, scope?: string): string | undefined =>
  guarded(() => localStorage.getItem(storageKey(key, scope))) ?? undefined;

export function writeKey(key: SessionKey, value: string, scope?: string): void {
  // A full storage gives up old copies for it: without its token the next page would find no session.
  writeText(storageKey(key, scope), value);
}

export function removeKeys(keys: readonly SessionKey[], scope?: string): void {
  for (const key of keys) guarded(() => localStorage.removeItem(storageKey(key, scope)));
}

export function readJson<T>(key: SessionKey, scope?: string): T | undefined {
  const text = readKey(key, scope);
  const value = text ? guarded(() => JSON.parse(text) as unknown) : undefined;
  return typeof value === 'object' && value !== null ? (value as T) : undefined;
}

/** The scopes in which somebody is signed in on this device. */
export function scopesInUse(): string[] {
  const first = storageKey('velto_auth_user', '');
  const keys = guarded(() => Object.keys(localStorage)) ?? [];
  return keys
    .filter(key => key === first || key.startsWith(`${first}_`))
    .map(key => key.slice(first.length + 1));
}

/** When somebody last signed in with a password here, in milliseconds; 0 when nobody has. */
export const getLastActiveAt = (): number =>
  Number.parseInt(guarded(() => localStorage.getItem(lastActiveKey())) ?? '', 10) || 0;

export function touchLastActive(): void {
  guarded(() => localStorage.setItem(lastActiveKey(), String(Date.now())));
}

export function clearLastActive(): void {
  guarded(() => localStorage.removeItem(lastActiveKey()));
}
