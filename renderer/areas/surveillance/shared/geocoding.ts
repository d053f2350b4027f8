import { keptItem } from '#core/cache/keptItem';
import { settings } from '#core/config/settings';
import { asNumber, asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';
import { facilityPoints } from '../map/pointRules';
import { COUNTRY_NAMES, loadCountryAreas } from '../services/geo/countries';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { readCountryCode } from '../services/surveillanceScope';

interface Attempt {
  success: boolean;
  lat?: number;
  lng?: number;
  ts: number;
}

const attempts = keptItem('velto_surveillance_geocode_cache', stored =>
  isRecord(stored) ? (stored as unknown as Record<string, Attempt>) : {},
);
const AGAIN_AFTER_MS = 604_800_000;
const AT_ONCE = 4;
/** The service answers a name that it knows several places for with the likeliest one. */
const FIRST = 1;

function addressOf(facility: Fields, countryName: string): string {
  const address = asText(firstOf(facility.address, facility.addressLine, facility.fullAddress)).trim();
  if (address) return address;
  const name = asText(firstOf(facility.name, facility.facilityName, facility.title)).trim();
  return name && `${name}, ${countryName}`;
}

/** The place of an address; `null` where there is none. Fails where nobody could tell. */
async function find(query: string, countryCode: string): Promise<{ lat: number; lng: number } | null> {
  const parameters = new URLSearchParams({
    country: countryCode.toLowerCase(),
    limit: String(FIRST),
    access_token: settings.vectorMapKey,
  });
  const address = `${new URL(settings.vectorMapUrl).origin}/geocoding/v5/mapbox.places/${encodeURIComponent(query)}.json`;
  const response = await fetch(`${address}?${parameters}`);
  if (!response.ok) throw new Error(`The map service answered ${response.status}`);
  const answer = inside(await response.json());
  const feature = inside(Array.isArray(answer.features) ? answer.features[0] : undefined);
  const { coordinates } = inside(feature.geometry);
  const [lng, lat] = Array.isArray(coordinates) ? coordinates.map(asNumber) : [];
  return lat === undefined || lng === undefined ? null : { lat, lng };
}

/**
 * Looks up where facilities without a position are, by their address, and tells the server. The list stays as it is but for
 * what was found.
 */
export async function geocodeFacilities<T extends object>(
  facilities: readonly T[] | null | undefined,
  { forceRetry = false } = {},
): Promise<T[]> {
  const list = [...(facilities ?? [])];
  const countryCode = readCountryCode();
  const now = Date.now();
  const known = attempts.read();
  const written: Record<string, Attempt> = {};

  const located = async (row: T): Promise<T> => {
    const facility = row as Fields;
    const id = asText(firstOf(facility.id, facility.facilityId, facility._id));
    const query = addressOf(facility, COUNTRY_NAMES[countryCode ?? ''] ?? countryCode ?? '');
    if (facilityPoints([facility]).length > 0 || !id || !query) return row;
    const before = known[id];
    if (before?.success) return { ...row, lat: before.lat, lng: before.lng, _geocoded: true };
    if (before && !forceRetry && now - before.ts < AGAIN_AFTER_MS) return row;
    if (!settings.vectorMapKey || !URL.canParse(settings.vectorMapUrl) || !countryCode) return row;
    try {
      const place = await find(query, countryCode);
      written[id] = { success: place !== null, ...place, ts: now };
      if (!place) return row;
      const country = await loadCountryAreas(countryCode).catch(() => null);
      const districtCode = country?.assignDistrictCode(place.lat, place.lng) ?? undefined;
      // Only where nobody has placed it: the list may be older than a colleague's correction.
      if (maySurveillance('decide'))
        void surveillanceApiClient
          .setFacilityLocation(id, { latitude: place.lat, longitude: place.lng, districtCode }, {}, true)
          .catch(() => {});
      return { ...row, ...place, _geocoded: true };
    } catch {
      // A service that is away has not said that there is no such place.
      return row;
    }
  };

  const result = [...list];
  let next = 0;
  const work = async () => {
    while (next < list.length) {
      const at = next++;
      result[at] = await located(list[at]!);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  if (Object.keys(written).length > 0) attempts.write({ ...attempts.read(), ...written });
  return result;
}

/** About 11 m, in degrees of latitude. */
const UNIT = 0.0001;
const RADIUS = 80 * UNIT;

/** Moves markers that share a spot onto a small circle around it, or only the last one could be pressed. */
export function spreadOverlappingMarkers<T extends { lat?: number; lng?: number }>(
  points: readonly T[] | null | undefined,
): T[] {
  const list = [...(points ?? [])];
  const cells = new Map<string, number[]>();
  list.forEach(({ lat, lng }, at) => {
    if (!Number.isFinite(lat) || !Number.isFinite(lng)) return;
    const cell = `${Math.round(lat! * 1000)} ${Math.round(lng! * 1000)}`;
    cells.set(cell, [...(cells.get(cell) ?? []), at]);
  });
  for (const places of cells.values()) {
    if (places.length < 2) continue;
    const shrinks = Math.cos((list[places[0]!]!.lat! * Math.PI) / 180) || 1;
    places.forEach((at, order) => {
      const point = list[at]!;
      const angle = (2 * Math.PI * order) / places.length;
      list[at] = {
        ...point,
        lat: point.lat! + RADIUS * Math.sin(angle),
        lng: point.lng! + (RADIUS / shrinks) * Math.cos(angle),
        _jittered: true,
      };
    });
  }
  return list;
}
