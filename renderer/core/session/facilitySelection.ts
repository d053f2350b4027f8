import { raise } from '#core/events/windowEvents';
import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { setAuthToken } from '#core/http/request';
import { asText, type Fields, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { normalizeUserRoles } from '#core/kit/roles';
import { callWithSession, refusalOf } from './authCalls';
import { getFacilityId, getFacilityName, storeFacilityFeatures } from './facilityContext';
import {
  billingCurrencyOf,
  coordinatesOf,
  countryCodeOf,
  countryOf,
  type FacilityRecord,
  facilityIdOf,
  facilityNameOf,
  facilityTypeOf,
  taxRateOf,
} from './facilityRecord';
import { fetchFacilityFeatures } from './featureFetch';
import { managementFlags } from './managementFlags';
import { getSessionScope, keySets, readKey, removeKeys, type SessionKey, writeKey } from './sessionKeys';
import { getCurrentUser } from './sessionUser';

/** A user's place in a facility. */
export interface FacilityMembership {
  facility?: FacilityRecord;
  facilityId?: string;
  isPrimary?: boolean;
  isActive?: boolean;
  deletedAt?: string | null;
}

const facilityLoaders = new Set<() => Promise<unknown>>();

/** What a subsystem keeps per facility (the custom forms, for work without a connection) loads after each choice. */
export function addFacilityLoader(load: () => Promise<unknown>): void {
  facilityLoaders.add(load);
}

const store = (key: SessionKey, value: string | undefined) => {
  if (value) writeKey(key, value);
};

function storeParent(facility: FacilityRecord): void {
  if (!('parentFacilityId' in facility)) return;
  const parent = idOf(facility.parentFacilityId);
  if (parent) writeKey('velto_parent_facility_id', parent);
  else removeKeys(['velto_parent_facility_id']);
}

/** Telephone numbers, reports and maps go by it. */
function storePlace(facility: FacilityRecord): void {
  store('velto_facility_country', countryOf(facility));
  store('velto_facility_country_code', countryCodeOf(facility));
  const { lat, lng } = coordinatesOf(facility);
  store('velto_facility_lat', lat?.toString());
  store('velto_facility_lng', lng?.toString());
}

/** Forgets everything about a facility: what the next one leaves open must not be answered by the former. */
export function forgetFacility(): void {
  const hadFeatures = readKey('velto_facility_features') !== undefined;
  removeKeys(keySets.facility);
  if (hadFeatures) storeFacilityFeatures(undefined);
}

/** The choice made last counts, in whatever order the answers come. */
let choices = 0;

/** Moves the session to a facility and keeps what the server says about it. */
export async function selectFacility(facilityId: string): Promise<unknown> {
  choices += 1;
  const choice = choices;
  const clinical = ['doctor', 'nurse'].includes(getSessionScope());
  const answer = await callWithSession(clinical ? '/auth/select-facility-doctor' : '/auth/select-facility', {
    method: 'PUT',
    body: { facilityId },
  });
  if (!answer.ok) throw refusalOf(answer, 'Failed to select facility');
  if (choice !== choices) throw new ApiError('Another facility was chosen in the meantime.');

  const data = recordOf(answer.body) ?? {};
  const token = asText(firstOf(data.accessToken, (answer.body as Fields | undefined)?.accessToken));
  if (token) {
    setAuthToken(token);
    writeKey('velto_auth_token', token);
  }
  const former = getFacilityId();
  if (former && former !== facilityId) forgetFacility();
  const facility: FacilityRecord = isRecord(data.facility) ? data.facility : data;
  storeSelected(facilityId, facility);

  const currency = firstOf(billingCurrencyOf(facility), asText(facility.currency));
  const lookedUp = Promise.all([
    // "USD" is also what a server says that was never told, so the facility's settings are asked then.
    !currency || currency === 'USD' ? lookUpCurrency(facilityId) : undefined,
    lookUpTaxRate(facilityId),
    fetchFacilityFeatures(),
  ]);
  // Whoever comes back to the same facility works on at once with what is known of it.
  if (former !== facilityId || !readKey('velto_facility_features')) await lookedUp;
  for (const load of facilityLoaders) load().catch(() => {});
  return answer.body;
}

function storeSelected(facilityId: string, facility: FacilityRecord): void {
  writeKey('velto_facility_id', facilityId);
  store('velto_facility_type', facilityTypeOf(facility));
  store('velto_facility_name', facilityNameOf(facility));
  for (const { field, key, event } of managementFlags) {
    const enabled = facility[field];
    if (typeof enabled !== 'boolean') continue;
    writeKey(key, String(enabled));
    raise(event, { enabled });
  }
  storeParent(facility);
  storePlace(facility);
  store('velto_currency', firstOf(billingCurrencyOf(facility), asText(facility.currency)));
  store('velto_tax_rate', taxRateOf(facility));
}

async function lookUpCurrency(facilityId: string): Promise<void> {
  try {
    const answer = await apiClient.get('/settings/currency');
    if (getFacilityId() === facilityId) store('velto_currency', asText(recordOf(answer)?.code));
  } catch {
    // The default stays.
  }
}

/** Administrators may have set a rate that is not yet part of the facility's record. */
async function lookUpTaxRate(facilityId: string): Promise<void> {
  const roles = normalizeUserRoles(getCurrentUser());
  if (!roles.includes('admin') && !roles.includes('super admin')) return;
  try {
    const answer = await callWithSession(path`/configurations/parsed?scope=facility&scopeId=${facilityId}`);
    const settings = answer.ok ? (recordOf(answer.body) ?? {}) : {};
    const billing = isRecord(settings.billing) ? settings.billing : {};
    const rate = asText(settings['billing.taxRate'] ?? billing.taxRate);
    if (getFacilityId() === facilityId) store('velto_tax_rate', rate);
  } catch {
    // The rate of the facility's record stays.
  }
}

/** Keeps what a facility's full record says beyond the answer to its selection. */
export function applyFacilityRecord(facility?: FacilityRecord): void {
  if (!facility) return;
  if (!readKey('velto_facility_type')) store('velto_facility_type', facilityTypeOf(facility));
  store('velto_facility_name', facilityNameOf(facility));
  for (const { field, key } of managementFlags) {
    const enabled = facility[field];
    if (typeof enabled === 'boolean' && readKey(key) === undefined) writeKey(key, String(enabled));
  }
  storeParent(facility);
  store('velto_currency', billingCurrencyOf(facility));
  if (!readKey('velto_currency')) store('velto_currency', asText(facility.currency));
  store('velto_tax_rate', taxRateOf(facility));
  storePlace(facility);
}

/** Selects the first facility in which the user still works, their primary one before others. */
export async function pickFirstFacility(): Promise<void> {
  const answer = await callWithSession('/auth/me');
  if (!answer.ok) throw refusalOf(answer, 'Failed to fetch facilities');
  const { userFacilities } = recordOf(answer.body) ?? {};
  const memberships = (Array.isArray(userFacilities) ? userFacilities : []) as FacilityMembership[];
  const usable = memberships.filter(
    ({ facility, isActive, deletedAt }) =>
      facility && isActive !== false && !deletedAt && facility.isActive !== false,
  );
  const facility = (usable.find(({ isPrimary }) => isPrimary) ?? usable[0])?.facility;
  const facilityId = idOf(facility);
  if (!facilityId) return;
  await selectFacility(facilityId);
  applyFacilityRecord(facility);
}

/** Asks for the facility's name where neither sign-in nor selection gave it. */
export async function ensureFacilityName(): Promise<void> {
  const facilityId = getFacilityId();
  if (!facilityId || getFacilityName()) return;
  try {
    const answer = await callWithSession(path`/facilities/${facilityId}`);
    const facility = answer.ok ? recordOf<FacilityRecord>(answer.body, 'facility') : undefined;
    if (!facility || getFacilityId() !== facilityId) return;
    store('velto_facility_name', facilityNameOf(facility));
    if (!readKey('velto_facility_type')) store('velto_facility_type', facilityTypeOf(facility));
  } catch {
    // Screens do without the name.
  }
}

/** The facility that a sign-in answer names for the user, and its record where the answer holds one. */
export function facilityOfAnswer(user: Fields, data: Fields, facilities: FacilityRecord[]) {
  const memberships = firstOf(user.userFacilities, data.userFacilities);
  const primary = (Array.isArray(memberships) ? (memberships as FacilityMembership[]) : []).find(
    ({ isPrimary }) => isPrimary,
  );
  const direct = isRecord(user.facility) ? (user.facility as FacilityRecord) : undefined;
  const facilityId =
    idOf(user.facilityId) ||
    idOf(direct) ||
    idOf(primary?.facilityId) ||
    idOf(primary?.facility) ||
    facilityIdOf(facilities[0]);
  const recordFor = (id: string | undefined) =>
    id
      ? [...facilities, direct, primary?.facility].find(facility => facilityIdOf(facility) === id)
      : undefined;
  return { facilityId, recordFor };
}
