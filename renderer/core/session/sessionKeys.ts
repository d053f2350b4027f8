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
  'facility_id',
  'facility_type',
  'facility_name',
  'birth_management',
  'death_management',
  'currency',
  'parent_facility_id',
  'tax_rate',
  'laboratory_id',
  'facility_country',
  'facility_country_code',
  'facility_lat',
  'facility_lng',
  'facility_features',
] as const;

const SESSION_KEYS = ['auth_token', 'auth_user', ...FACILITY_KEYS] as const;

export type SessionKey = (typeof SESSION_KEYS)[number];

/** Which keys each operation on a whole session touches. */
export const keySets = {
  all: SESSION_KEYS,
  facility: FACILITY_KEYS,
  copied: [
    'auth_token',
    'auth_user',
    'facility_id',
    'facility_type',
    'facility_name',
    'birth_management',
    'death_management',
    'currency',
    'facility_country_code',
    'facility_features',
  ],
  /** Coming back to sign-in from a dashboard. */
  scoped: [
    'auth_token',
    'auth_user',
    'facility_id',
    'facility_type',
    'facility_name',
    'birth_management',
    'currency',
    'parent_facility_id',
    'tax_rate',
    'laboratory_id',
    'facility_country_code',
    'facility_features',
  ],
  /** Signing out: the currency stays, so that amounts read alike until the next facility is chosen. */
  session: [
    'auth_token',
    'auth_user',
    'facility_id',
    'facility_type',
    'facility_name',
    'birth_management',
    'death_management',
    'parent_facility_id',
    'laboratory_id',
    'facility_features',
  ],
  selection: [
    'facility_id',
    'facility_type',
    'facility_name',
    'birth_management',
    'death_management',
    'parent_facility_id',
    'facility_features',
  ],
} satisfies Record<string, readonly SessionKey[]>;

const PREFIX = 'velto_';

let currentScope: SessionScope = '';

/** Each page sets its word once, before it restores or starts a session. */
export function setSessionScope(scope?: SessionScope | null): void {
  currentScope = scope || '';
}

export const getSessionScope = (): SessionScope => currentScope;

export function storageKey(key: SessionKey, scope: string = currentScope): string {
  return `${PREFIX}${key}${scope && `_${scope}`}`;
}

const lastActiveKey = () => `${PREFIX}last_active_${currentScope || 'default'}`;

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
  guarded(() => localStorage.setItem(storageKey(key, scope), value));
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
  const first = storageKey('auth_user', '');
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
