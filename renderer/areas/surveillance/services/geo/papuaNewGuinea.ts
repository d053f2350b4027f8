/*
 * Finds the province, region and village of a point in Papua New Guinea. Provinces and regions
 * come from bundled boundaries and are answered at once. Villages are fetched by
 * getVillagesForDistrict and kept for as long as the module lives; assignVillageCode searches only
 * those, so it returns null until a district has been read.
 */
import type { FeatureCollection } from 'geojson';
import { asNumber, asText, isRecord, listOf } from '#core/kit/answers';
import { areasOf, distanceKm } from './areas';
import areas from './pngAreas.json';

export const PNG_PROVINCES_GEOJSON = areas as unknown as FeatureCollection;
/** Villages come from the server, a district at a time. */
export const PNG_VILLAGES_GEOJSON: FeatureCollection = { type: 'FeatureCollection', features: [] };

interface Village {
  pcode?: string;
  name: string;
  districtCode: string;
  lat: number;
  lng: number;
}

const REGIONS = ['MOMASE', 'HIGHLANDS', 'SOUTHERN', 'ISLANDS'];

export const provinceToRegionCode = (name: string): string | null =>
  REGIONS.find(region => region === name.toUpperCase()) ?? null;
export const islandToRegionCode = provinceToRegionCode;

export const { assignDistrictCode, assignDistrict, districtToRegionCode } = areasOf(
  PNG_PROVINCES_GEOJSON,
  'region',
  provinceToRegionCode,
);

const villages = new Map<string, Village[]>();

/** A district's villages; asked for anew only where that has failed. */
export async function getVillagesForDistrict(districtCode: string): Promise<Village[]> {
  const known = villages.get(districtCode);
  // An empty list counts as known too, so a district without villages is not asked for twice.
  if (known || !districtCode) return known ?? [];
  try {
    const { surveillanceApiClient } = await import('../surveillanceApiClient');
    const answer = await surveillanceApiClient.getVillages({ districtCode });
    // A village without a usable position gets NaN. Its distance is then NaN as well, which is
    // less than nothing, so it is listed but never the nearest.
    const found = listOf(answer, 'villages')
      .filter(isRecord)
      .map(each => ({
        pcode: asText(each.pcode) || undefined,
        name: asText(each.name),
        districtCode: asText(each.districtCode) || districtCode,
        lat: asNumber(each.lat) ?? Number.NaN,
        lng: asNumber(each.lng) ?? Number.NaN,
      }));
    villages.set(districtCode, found);
    return found;
  } catch {
    return [];
  }
}

/** The nearest village of the districts that were read, the first of them that has one. */
export function assignVillageCode(lat: number, lng: number, limitKm = 8) {
  // Districts are searched in the order in which they were read: a village 7 km away in the first
  // wins over one 1 km away in the second.
  for (const list of villages.values()) {
    let nearest: Village | undefined;
    let least = limitKm;
    for (const village of list) {
      const distance = distanceKm(lat, lng, village.lat, village.lng);
      // Strictly less, so a village at exactly the limit does not count.
      if (distance < least) [nearest, least] = [village, distance];
    }
    if (nearest)
      return { code: nearest.pcode || nearest.name, name: nearest.name, districtCode: nearest.districtCode };
  }
  return null;
}
