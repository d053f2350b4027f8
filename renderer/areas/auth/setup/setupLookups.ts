/*
 * Loads the choices of the set-up forms: level schemes, partner pharmacies and laboratories,
 * regions and districts. The first three go through openList, and places come from lisAuthService;
 * records are then reduced to the few fields that a form needs. A refused request rejects here,
 * unlike the department preview, so callers have to handle it.
 */
import { API_BASE_URL, LIS_API_BASE_URL } from '#core/config/settings';
import { exchange, refusalOf } from '#core/http/exchange';
import { asText, expectList, type Fields, firstOf, idOf } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { lisAuthService } from '#core/lab/labSignIn';

/** What a new organisation chooses from, asked before anybody is signed in. */
async function openList(address: string, signal?: AbortSignal): Promise<Fields[]> {
  const answer = await exchange(address, {}, { signal });
  if (!answer.ok) throw refusalOf(answer);
  return expectList(answer.body);
}

export interface LevelScheme {
  schemeCode: string;
  name: string;
  countryCode?: string;
  levels?: { levelValue: number; levelCode?: string; label: string }[];
}

/**
 * The cast works for the compiler alone; the fields of a scheme are not checked here.
 */
export const listLevelSchemes = async (signal?: AbortSignal): Promise<LevelScheme[]> =>
  (await openList(`${API_BASE_URL}/facility-features/schemes`, signal)) as unknown as LevelScheme[];

/** A pharmacy or laboratory that the new facility works with. */
export interface Partner {
  id: string;
  name: string;
}

const partnerOf = (record: Fields): Partner => ({ id: idOf(record), name: asText(record.name) });

/**
 * The server searches facilities of every type, and the filter then keeps the pharmacies. The
 * limit of 50 counts before that filter, so fewer pharmacies may come back than match.
 */
export async function findPharmacies(text: string, signal?: AbortSignal): Promise<Partner[]> {
  const query = new URLSearchParams({ search: text, limit: '50' });
  const found = await openList(`${API_BASE_URL}/facilities?${query}`, signal);
  return found
    .filter(({ organizationType, type }) => asText(organizationType ?? type).toLowerCase() === 'pharmacy')
    .map(partnerOf);
}

/**
 * The whole list is fetched for each search and narrowed here by name, as the request carries no
 * search text.
 */
export async function findLaboratories(text: string, signal?: AbortSignal): Promise<Partner[]> {
  const all = (await openList(`${LIS_API_BASE_URL}/laboratory/all-list`, signal)).map(partnerOf);
  return all.filter(({ name }) => holdsTyped(name, text));
}

export interface Place {
  value: string;
  label: string;
}

const placesOf = (answer: unknown): Place[] =>
  expectList(answer).map(place => {
    // With districtCode ahead of regionCode, a district that carries both is known by its own
    // code.
    const value = asText(firstOf(place.code, place.districtCode, place.regionCode, idOf(place)));
    // A place without a name shows its value instead of an empty label.
    return { value, label: asText(place.name) || value };
  });

/** Without a country, those of all; a server may know regions of one country only, and send them to everybody. */
export async function listRegions(countryCode?: string): Promise<Place[]> {
  const regions = expectList(await lisAuthService.getRegions(countryCode));
  // With "FJ" a region marked "PG" is dropped, while one without a country code stays, since
  // nothing says that it belongs elsewhere.
  const isThere = (region: Fields) =>
    !countryCode || !region.countryCode || region.countryCode === countryCode;
  return placesOf(regions.filter(isThere));
}
export const listDistricts = async (regionCode: string): Promise<Place[]> =>
  placesOf(await lisAuthService.getDistricts(regionCode));
