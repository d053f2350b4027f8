import { API_BASE_URL, settings } from '#core/config/settings';
import { ApiError } from '#core/http/ApiError';
import { exchange } from '#core/http/exchange';
import { ensureToken, getAuthToken } from '#core/http/request';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';

const CAPACITY = 200;
const LIFETIME_MS = 25 * 60_000;
const ONE_MS = 15_000;
const BATCH_MS = 20_000;
const BATCH = 200;

/** Signed addresses by key; a Map keeps the order of use, the oldest first. */
const cache = new Map<string, { address: string; storedAt: number }>();

export function clearCache(): void {
  cache.clear();
}

function remember(key: string, address: string): void {
  if (!address) return;
  cache.delete(key);
  cache.set(key, { address, storedAt: Date.now() });
  const oldest = cache.keys().next().value;
  if (cache.size > CAPACITY && oldest !== undefined) cache.delete(oldest);
}

export function getCachedSignedUrl(key: unknown): string | null {
  if (typeof key !== 'string') return null;
  const entry = cache.get(key);
  if (!entry) return null;
  cache.delete(key);
  if (Date.now() - entry.storedAt >= LIFETIME_MS) return null;
  cache.set(key, entry);
  return entry.address;
}

const isRelative = (value: string) => /^(\/|\.\.?\/)/.test(value);

/** Whether a stored value leads nowhere until the server has signed it. */
export function needsSignedUrl(value: unknown): value is string {
  if (typeof value !== 'string' || value === '') return false;
  if (!/^[a-z]+:/i.test(value) && !isRelative(value)) return true;
  if (!URL.canParse(value)) return false;
  const { hostname, searchParams } = new URL(value);
  if (settings.storageHosts.includes(hostname)) return true;
  const delivery = settings.deliveryDomain;
  return delivery !== '' && hostname.endsWith(`.${delivery}`) && !searchParams.has('Signature');
}

function headers(): HeadersInit {
  ensureToken();
  const token = getAuthToken();
  return { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
}

const dataOf = (answer: Fields) => (isRecord(answer.data) ? answer.data : {});

export async function getSignedUrl(key: string): Promise<string | null> {
  if (!key) return null;
  const known = getCachedSignedUrl(key);
  if (known) return known;
  try {
    const url = `${API_BASE_URL}/storage/signed-url${queryOf({ key })}`;
    const { ok, body } = await exchange(url, { headers: headers() }, { timeoutMs: ONE_MS });
    if (!ok || !isRecord(body)) return null;
    const data = dataOf(body);
    const address = asText(firstOf(body.url, body.signedUrl, data.url, data.signedUrl));
    remember(key, address);
    return address || null;
  } catch (error) {
    if (error instanceof ApiError && error.isTimeout) return null;
    throw error;
  }
}

/** The addresses of many keys; those that could not be signed are missing. Never fails. */
export async function getSignedUrls(keys: readonly unknown[]): Promise<Record<string, string>> {
  const signed: Record<string, string> = {};
  if (!Array.isArray(keys)) return signed;
  const missing: string[] = [];
  for (const key of new Set(keys)) {
    if (!needsSignedUrl(key)) continue;
    const known = getCachedSignedUrl(key);
    if (known) signed[key] = known;
    else missing.push(key);
  }

  const limit = AbortSignal.timeout(BATCH_MS);
  try {
    for (let start = 0; start < missing.length; start += BATCH) {
      const chunk = missing.slice(start, start + BATCH);
      const init = { method: 'POST', headers: headers(), body: JSON.stringify({ keys: chunk }) };
      const answer = await exchange(`${API_BASE_URL}/storage/signed-urls`, init, {
        timeoutMs: BATCH_MS,
        signal: limit,
      });
      if (!answer.ok || !isRecord(answer.body)) continue;
      const urls = firstOf(answer.body.urls, dataOf(answer.body).urls);
      for (const key of chunk) {
        const address = isRecord(urls) ? asText(urls[key]) : '';
        if (!address) continue;
        remember(key, address);
        signed[key] = address;
      }
    }
  } catch {
    // The pictures that are missing show their fallback.
  }
  return signed;
}

/** What was asked for since the last question to the server. */
let gathered: { keys: Set<string>; signed: Promise<Record<string, string>> } | undefined;

async function signGathered(): Promise<Record<string, string>> {
  const [key = '', ...others] = gathered?.keys ?? [];
  gathered = undefined;
  if (others.length > 0) return getSignedUrls([key, ...others]);
  const address = await getSignedUrl(key).catch(() => null);
  return address ? { [key]: address } : {};
}

/** Rows that are drawn together ask at once: one request brings the pictures of a whole list. */
async function signTogether(key: string): Promise<string | null> {
  gathered ??= { keys: new Set(), signed: Promise.resolve().then(signGathered) };
  gathered.keys.add(key);
  return (await gathered.signed)[key] ?? null;
}

const isLoopback = (address: string) => /^http:\/\/(127\.0\.0\.1|localhost)[:/]/i.test(address);

/** The address to load for a stored value, be it a key, an address or a picture itself. */
export async function resolveImageUrl(value: string | null | undefined): Promise<string | null> {
  if (!value) return null;
  if (/^(data|blob):/.test(value) || isRelative(value)) return value;
  // Pages load nothing over an open line, but a server on this machine has no certificate.
  const address = isLoopback(value) ? value : value.replace(/^http:\/\//, 'https://');
  return needsSignedUrl(address) ? signTogether(address) : address;
}
