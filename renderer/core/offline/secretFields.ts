import Dexie, { type Table } from 'dexie';
import { bytesOfBase64 } from '#core/files/dataUrl';

/**
 * Passwords and PINs that a queued write has to carry are kept encrypted. The key lies in a store of its own;
 * pages can use it but not export it, so a copied profile or a look into the queue shows nothing.
 */

interface Sealed {
  _sealed: string;
}

type Visit = (name: string, value: unknown) => unknown;

const SECRET = /(^|[a-zA-Z_])([pP]assword|[pP]asscode|[sS]ecret)$|(^|_)pin$|(Pin|PIN)$/;
const SESSION_TOKEN = /^(access|refresh)_?token$/i;
const ALGORITHM = { name: 'AES-GCM', length: 256 };
const IV_BYTES = 12;
const REMOVE = Symbol('remove');

/** A copy in which `visit` has replaced fields at any depth; whatever it leaves alone is shared, not copied. */
function mapFields<T>(value: T, visit: Visit): T {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    const list = value.map(item => mapFields(item, visit));
    return list.some((item, place) => item !== value[place]) ? (list as T) : value;
  }
  const prototype = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null) return value;
  const copy: Record<string, unknown> = {};
  let changed = false;
  for (const [name, field] of Object.entries(value)) {
    const visited = visit(name, field);
    const next = visited === undefined ? mapFields(field, visit) : visited;
    changed ||= next !== field;
    if (next !== REMOVE) copy[name] = next;
  }
  return changed ? (copy as T) : value;
}

// "mustChangePassword: true" is a setting, no secret.
const isSecret = (name: string, value: unknown) =>
  SECRET.test(name) && (typeof value === 'string' || typeof value === 'number');

const isSealed = (value: unknown): value is Sealed =>
  typeof value === 'object' && value !== null && typeof (value as Sealed)._sealed === 'string';

/** The same value without passwords, PINs and session tokens: for caches, events and optimistic records. */
export function withoutSecrets<T>(value: T): T {
  return mapFields(value, (name, field) =>
    isSecret(name, field) || isSealed(field) || SESSION_TOKEN.test(name) ? REMOVE : undefined,
  );
}

/** The body as it may be stored: every password and PIN in it encrypted. */
export async function sealSecrets<T>(body: T): Promise<T> {
  return replaceAll(body, isSecret, seal);
}

/** The body as its server must get it. A secret whose key is gone is left out, for the server to refuse. */
export async function openSecrets<T>(body: T): Promise<T> {
  return replaceAll(body, (_, field) => isSealed(field), open);
}

async function replaceAll<T>(
  body: T,
  concerns: (name: string, value: unknown) => boolean,
  replace: (value: unknown) => Promise<unknown>,
): Promise<T> {
  const found = new Set<unknown>();
  mapFields(body, (name, field) => {
    if (!concerns(name, field)) return undefined;
    found.add(field);
    return field;
  });
  if (found.size === 0) return body;
  const replaced = new Map(
    await Promise.all([...found].map(async value => [value, await replace(value)] as const)),
  );
  return mapFields(body, (name, field) => (concerns(name, field) ? replaced.get(field) : undefined));
}

async function seal(value: unknown): Promise<Sealed> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const text = new TextEncoder().encode(JSON.stringify(value));
  const cipher = await crypto.subtle.encrypt({ name: ALGORITHM.name, iv }, await deviceKey(), text);
  return { _sealed: btoa(String.fromCharCode(...iv, ...new Uint8Array(cipher))) };
}

async function open(value: unknown): Promise<unknown> {
  const bytes = bytesOfBase64((value as Sealed)._sealed);
  const iv = bytes.subarray(0, IV_BYTES);
  try {
    const key = await deviceKey();
    const text = await crypto.subtle.decrypt({ name: ALGORITHM.name, iv }, key, bytes.subarray(IV_BYTES));
    return JSON.parse(new TextDecoder().decode(text));
  } catch {
    return REMOVE;
  }
}

type KeyStore = Dexie & { keys: Table<{ name: string; key: CryptoKey }, string> };

let keyStore: KeyStore | undefined;

function openKeyStore(): KeyStore {
  if (!keyStore) {
    const store = new Dexie('VeltoEHR_Keys');
    store.version(1).stores({ keys: 'name' });
    keyStore = store as KeyStore;
  }
  return keyStore;
}

/** The key that all pages of this device share; whichever page needs it first makes it. */
async function deviceKey(): Promise<CryptoKey> {
  const store = openKeyStore();
  const known = await store.keys.get('queue');
  if (known) return known.key;
  const fresh = await crypto.subtle.generateKey(ALGORITHM, false, ['encrypt', 'decrypt']);
  return store.transaction('rw', store.keys, async () => {
    const other = await store.keys.get('queue');
    if (other) return other.key;
    await store.keys.add({ name: 'queue', key: fresh });
    return fresh;
  });
}
