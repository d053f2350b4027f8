import { localCache } from '#core/cache/localCache';
import { writeText } from '#core/cache/roomyStorage';
import { setGuestSession } from '#core/http/request';
import { asText, type Fields, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { onLabTokenRefused, ownLabToken, ownLabUser, ownLabUserName } from '#core/lab/labSession';
import { lisAuthService } from '#core/lab/labSignIn';
import { setLisCountryCodeGetter, setLisFacilityIdGetter, setLisTokenProvider } from '#core/lab/lisClient';
import { clearOfflineDatabase } from '#core/offline/database';
import { setSyncUserGetter } from '#core/offline/syncUser';
import { writeKey } from '#core/session/sessionKeys';
import {
  clearEverySession,
  getFacilityCountryCode,
  getFacilityId,
  getFacilityName,
  setFacilityName,
  setLaboratoryId,
  setSessionScope,
} from '#core/session/sessionStore';
import { followSessionUser } from '#core/session/sessionUser';

export type LabUser = Fields;

const EXTERNAL_KEY = 'velto_lab_external_laboratory';

/** What the laboratory works on in the health records, which take its session for it. */
const AS_GUEST = /^\/(activity-log|blood-bank|patients)(\/|\?|$)/;

/** From here on this page works as the laboratory's: its keys, its copies, its headers. */
export function enterLabScope(): void {
  setSessionScope('laboratory');
  // Whoever worked on this page before may have asked with a hospital's session.
  setLisTokenProvider(null);
  localCache.setFacilityIdGetter(getFacilityId);
  setLisFacilityIdGetter(getFacilityId);
  setLisCountryCodeGetter(getFacilityCountryCode);
  setGuestSession({
    mayAsk: path => AS_GUEST.test(path),
    token: ownLabToken,
    onRefused: onLabTokenRefused,
  });
  setSyncUserGetter('ehr', ownLabUser, ownLabUserName);
}

/** Back to the sign-in page's own session. */
export function leaveLabScope(): void {
  setSessionScope('admin');
  localCache.setFacilityIdGetter(getFacilityId);
  setLisFacilityIdGetter(null);
  setLisCountryCodeGetter(null);
  setGuestSession(null);
  followSessionUser();
}

/** Empties the copies of whoever worked here before; what they have not sent yet waits for them. */
export function clearCopies(): void {
  localCache.flushPendingWrites();
  localCache.clearAllCachedData();
  localCache.clearUnscopedOrphans();
  clearOfflineDatabase().catch(() => {});
}

/**
 * Makes room for a new laboratory session: before anything of it is stored, since the copies share their
 * storage with it. Nobody's session may be found here by the next person.
 */
export function clearFormerSessions(): void {
  clearEverySession();
  clearCopies();
}

/** Remembers that this name belongs to a laboratory. */
export function rememberLabUser(identifier: unknown): void {
  const name = asText(identifier).trim().toLowerCase();
  if (name) writeText(`velto_lab_user_${name}`, 'true');
}

/** Keeps the copies of each laboratory user apart. */
export function scopeCacheToLab(user: LabUser | undefined): void {
  const id = idOf(user);
  if (id) localCache.setFacilityIdGetter(() => `lab_${id}`);
}

const idIn = (record: unknown, first: '_id' | 'id', second: '_id' | 'id') =>
  isRecord(record) ? firstOf(record[first], record[second]) : undefined;

export const laboratoryIdOf = (user: LabUser): string =>
  asText(
    firstOf(
      user.laboratoryId,
      idIn(user.primaryLaboratory, 'id', '_id'),
      idIn(user.laboratory, '_id', 'id'),
      user.facilityId,
      idIn(user.facility, '_id', 'id'),
    ),
  );

function storeLaboratoryId(id: string): void {
  if (!id) return;
  writeKey('velto_facility_id', id, 'laboratory');
  setLaboratoryId(id);
}

/** What the laboratory's server says of itself; an answer that comes once somebody else works here is not theirs. */
async function storeLabFacts(isIdKnown: boolean): Promise<void> {
  const owner = ownLabUser();
  const info = recordOf(await lisAuthService.getLaboratoryInfo().catch(() => undefined));
  if (!info || ownLabUser() !== owner) return;
  if (!isIdKnown) storeLaboratoryId(asText(firstOf(info._id, info.id, info.laboratoryId)));
  if (info.currency) writeKey('velto_currency', asText(info.currency), 'laboratory');
  const taxRate = asText(info.taxRate);
  if (taxRate) writeKey('velto_tax_rate', taxRate, 'laboratory');
  setFacilityName(asText(info.name));
  const standsAlone = typeof info.isExternal === 'boolean' ? info.isExternal : !info.linkedFacilityId;
  writeText(EXTERNAL_KEY, String(standsAlone));
}

const LONGEST_FACTS_MS = 3_000;

/**
 * Stores which laboratory the person works in and what it is like; never fails. Whoever comes back works on at once with what
 * is known of it, and nobody waits long for a server that hangs.
 */
export async function storeLabContext(user: LabUser | undefined, fallbackName = ''): Promise<void> {
  const id = laboratoryIdOf(user ?? {});
  storeLaboratoryId(id);
  const isKnown = Boolean(getFacilityName());
  setFacilityName(fallbackName);
  const stored = storeLabFacts(id !== '');
  if (!isKnown) await Promise.race([stored, new Promise(done => setTimeout(done, LONGEST_FACTS_MS))]);
}
