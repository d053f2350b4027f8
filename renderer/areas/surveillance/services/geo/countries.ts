import type { FeatureCollection } from 'geojson';

/** How countries are called until the server tells more of them. */
export const COUNTRY_NAMES: Readonly<Record<string, string>> = {
  PG: 'Papua New Guinea',
  WS: 'Samoa',
  FJ: 'Fiji',
  SB: 'Solomon Islands',
  TO: 'Tonga',
  VU: 'Vanuatu',
  KI: 'Kiribati',
  NR: 'Nauru',
  TV: 'Tuvalu',
  AU: 'Australia',
  NZ: 'New Zealand',
};

export interface MapCenter {
  lng: number;
  lat: number;
  zoom?: number;
}

const CENTERS: Readonly<Record<string, MapCenter>> = {
  PG: { lng: 147.2, lat: -6.4, zoom: 5 },
  WS: { lng: -172.1, lat: -13.75, zoom: 8.5 },
};
export const centerOf = (countryCode: string | null): MapCenter =>
  CENTERS[countryCode ?? ''] ?? { lng: 170, lat: -10, zoom: 3 };

interface CountryAreas {
  areas: FeatureCollection;
  assignDistrictCode: (lat: number, lng: number) => string | null;
  assignDistrict: (lat: number, lng: number) => Record<string, unknown> | null;
  districtToRegionCode: (districtCode: string) => string | null;
}

/** The areas that come with the application: loaded when a map or a position first needs them. */
export async function loadCountryAreas(countryCode: string | null): Promise<CountryAreas | null> {
  if (countryCode === 'PG') {
    const { PNG_PROVINCES_GEOJSON: areas, ...more } = await import('./papuaNewGuinea');
    return { areas, ...more };
  }
  if (countryCode === 'WS') {
    const { SAMOA_DISTRICTS_GEOJSON: areas, ...more } = await import('./samoa');
    return { areas, ...more };
  }
  return null;
}
