/*
 * Finds the district, island and village of a point in Samoa from bundled data alone, so nothing
 * is fetched and each answer comes at once. The two tables below are expanded into one list of
 * villages when the module loads. assignVillageCode measures distances to that list, while
 * getVillagesForDistrict filters the map points made from it.
 */
import type { Feature, FeatureCollection } from 'geojson';
import { areasOf, distanceKm } from './areas';
import areas from './samoaAreas.json';

export const SAMOA_DISTRICTS_GEOJSON = areas as unknown as FeatureCollection;

interface Village {
  code: string;
  name: string;
  districtCode: string;
  island: string;
  osmId: string | null;
  lat: number;
  lon: number;
}

/**
 * Latitude stands before longitude here, the other way round than in the map points below.
 */
type Known = [name: string, districtCode: string, lat: number, lon: number];

const UPOLU: Known[] = [
  ['Apia', 'TUA', -13.833, -171.767],
  ['Vaitele', 'TUA', -13.821, -171.8],
  ['Faleula', 'TUA', -13.817, -171.822],
  ['Malie', 'TUA', -13.806, -171.847],
  ['Siumu', 'TUA', -14.006, -171.783],
  ['Safata', 'TUA', -13.985, -171.85],
  ['Leulumoega', 'AAN', -13.823, -171.961],
  ['Fasitoo Uta', 'AAN', -13.828, -171.936],
  ['Faleasiu', 'AAN', -13.808, -171.916],
  ['Lefaga', 'AAN', -13.938, -171.933],
  ['Mulifanua', 'AIG', -13.835, -172.034],
  ['Apolima', 'AIG', -13.823, -172.15],
  ['Luatuanuu', 'ATU', -13.874, -171.64],
  ['Falefa', 'ATU', -13.885, -171.589],
  ['Lalomanu', 'ATU', -14.03, -171.44],
  ['Lotofaga', 'ATU', -14.02, -171.55],
  ['Samamea', 'VAA', -13.932, -171.53],
  ['Taelefaga', 'VAA', -13.94, -171.54],
];
const SAVAII: Known[] = [
  ['Salelologa', 'FAA', -13.73, -172.22],
  ['Tuasivi', 'FAA', -13.672, -172.189],
  ['Puapua', 'FAA', -13.575, -172.166],
  ['Safotu', 'GFO', -13.451, -172.402],
  ['Safotulafai', 'FAA', -13.662, -172.185],
  ['Saleaula', 'GMA', -13.451, -172.31],
  ['Manase', 'GMA', -13.45, -172.375],
  ['Asau', 'VAI', -13.52, -172.64],
  ['Falealupo', 'VAI', -13.5, -172.79],
  ['Salailua', 'PAL', -13.682, -172.605],
  ['Gataivai', 'PAL', -13.776, -172.388],
  ['Satupaitea', 'SAT', -13.762, -172.327],
];

/**
 * The code joins the district and the name without blanks or signs: "Fasitoo Uta" in AAN becomes
 * "AAN-FASITOOUTA". Two names in one district that differ only in such signs would share a code.
 */
const listed = (known: Known[], island: string): Village[] =>
  known.map(([name, districtCode, lat, lon]) => ({
    code: `${districtCode}-${name.toUpperCase().replace(/\W/g, '')}`,
    name,
    districtCode,
    island,
    osmId: null,
    lat,
    lon,
  }));
const villages = [...listed(UPOLU, 'Upolu'), ...listed(SAVAII, "Savai'i")];

/**
 * GeoJSON wants longitude first. Both coordinates are taken out of the properties, which keep the
 * code, name, district and island.
 */
export const SAMOA_VILLAGES_GEOJSON: FeatureCollection = {
  type: 'FeatureCollection',
  features: villages.map(({ lat, lon, ...properties }) => ({
    type: 'Feature',
    geometry: { type: 'Point', coordinates: [lon, lat] },
    properties,
  })),
};

/**
 * Only the beginning counts, in any case, so "Savai'i" and "SAVAII" both give SAVAII. Any other
 * name has no region.
 */
export function islandToRegionCode(name: string): string | null {
  if (/^upolu/i.test(name)) return 'UPOLU';
  return /^sava/i.test(name) ? 'SAVAII' : null;
}

/**
 * The field "island" of each district is handed to islandToRegionCode, which makes the island the
 * region: FAA leads to SAVAII.
 */
export const { assignDistrictCode, assignDistrict, districtToRegionCode } = areasOf(
  SAMOA_DISTRICTS_GEOJSON,
  'island',
  islandToRegionCode,
);

/**
 * Gives map points, not plain villages, and no promise; an unknown district gives an empty list.
 */
export const getVillagesForDistrict = (districtCode: string): Feature[] =>
  SAMOA_VILLAGES_GEOJSON.features.filter(({ properties }) => properties?.districtCode === districtCode);

/**
 * Searches all villages of both islands for the nearest and applies the limit only at the end. A
 * village at exactly 8 km still counts.
 */
export function assignVillageCode(lat: number, lng: number, limitKm = 8): string | null {
  let nearest: Village | undefined;
  let least = Infinity;
  for (const village of villages) {
    const distance = distanceKm(lat, lng, village.lat, village.lon);
    if (distance < least) [nearest, least] = [village, distance];
  }
  return nearest && least <= limitKm ? nearest.code : null;
}
