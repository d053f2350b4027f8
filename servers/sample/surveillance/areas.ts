/**
 * Holds the areas, regions and countries that surveillance data are placed in. An area points to
 * its region and its country by code, and the other two tables give the names for those codes.
 * Nothing checks these links, so a new area needs a regionCode that REGIONS lists under the same
 * country.
 */
export interface Area {
  /**
   * Unique across both countries, since alertRules and alerts look an area up by this code alone.
   */
  code: string;
  name: string;
  countryCode: string;
  regionCode: string;
  /**
   * In degrees, negative to the south. Morobe, at -7.114 with a reach of 0.5, covers -7.614 to
   * -6.614.
   */
  latitude: number;
  /**
   * Papua New Guinea lies east of Greenwich at about 141 to 156, Samoa at about -172 beyond the
   * date line. A mean or a frame over both would land far away from either.
   */
  longitude: number;
  /** How far around that point everything still lies in the area, in degrees. */
  reach: number;
}

/**
 * Takes the country first, so that the result can be handed straight to map for all rows of that
 * country. The rows below are cast to tuples because TypeScript would otherwise widen them to
 * arrays of strings or numbers, which this parameter does not accept.
 */
const area =
  (countryCode: string) =>
  ([code, name, regionCode, latitude, longitude, reach]: [
    string,
    string,
    string,
    number,
    number,
    number,
  ]): Area => ({ code, name, countryCode, regionCode, latitude, longitude, reach });

/** Provinces of Papua New Guinea and districts of Samoa, by the codes of their boundaries. */
export const AREAS: readonly Area[] = [
  ...(
    [
      ['MPL', 'Morobe', 'MOMASE', -7.114, 146.467, 0.5],
      ['NCD', 'National Capital District', 'SOUTHERN', -9.463, 147.206, 0.05],
      ['EHG', 'Eastern Highlands', 'HIGHLANDS', -6.421, 145.662, 0.4],
      ['MPM', 'Madang', 'MOMASE', -4.98, 145.074, 0.55],
      ['ESW', 'East Sepik', 'MOMASE', -4.254, 143.311, 0.7],
      ['WHM', 'Western Highlands', 'HIGHLANDS', -5.889, 144.216, 0.2],
      ['SHM', 'Southern Highlands', 'HIGHLANDS', -6.402, 143.746, 0.4],
      ['CPM', 'Central', 'SOUTHERN', -8.571, 146.965, 0.4],
      ['EBR', 'East New Britain', 'ISLANDS', -4.656, 152.068, 0.3],
      ['WBK', 'West New Britain', 'ISLANDS', -5.884, 149.979, 0.35],
      ['MBA', 'Milne Bay', 'SOUTHERN', -9.788, 149.514, 0.18],
      ['NSB', 'Bougainville', 'ISLANDS', -6.551, 155.576, 0.25],
      ['WPD', 'Western', 'SOUTHERN', -7.27, 141.906, 0.9],
      ['GPK', 'Gulf', 'SOUTHERN', -7.363, 145.265, 0.4],
      ['CPK', 'Simbu', 'HIGHLANDS', -6.21, 144.961, 0.2],
      ['EPW', 'Enga', 'HIGHLANDS', -5.464, 143.568, 0.4],
      ['HLA', 'Hela', 'HIGHLANDS', -6.074, 143.002, 0.33],
      ['JWK', 'Jiwaka', 'HIGHLANDS', -5.672, 144.634, 0.2],
      ['SAN', 'West Sepik', 'MOMASE', -3.459, 141.553, 0.55],
      ['NPP', 'Oro', 'SOUTHERN', -9.487, 148.658, 0.35],
      ['NIK', 'New Ireland', 'ISLANDS', -4.332, 152.917, 0.17],
      ['MRL', 'Manus', 'ISLANDS', -2.076, 146.975, 0.1],
    ] as [string, string, string, number, number, number][]
  ).map(area('PG')),
  ...(
    [
      ['TUA', 'Tuamasaga', 'UPOLU', -13.943, -171.749, 0.07],
      ['AAN', "A'ana", 'UPOLU', -13.894, -171.911, 0.05],
      ['ATU', 'Atua', 'UPOLU', -13.936, -171.626, 0.03],
      ['FAA', "Fa'asaleleaga", 'SAVAII', -13.633, -172.251, 0.04],
      ['PAL', 'Palauli', 'SAVAII', -13.718, -172.492, 0.07],
      ['VAI', 'Vaisigano', 'SAVAII', -13.563, -172.691, 0.03],
      ['GFO', "Gaga'ifomauga", 'SAVAII', -13.56, -172.473, 0.06],
      ['GMA', "Gaga'emauga", 'SAVAII', -13.523, -172.33, 0.04],
      ['AIG', 'Aiga-i-le-Tai', 'UPOLU', -13.89, -172.042, 0.02],
      ['SAT', "Satupa'itea", 'SAVAII', -13.643, -172.621, 0.03],
      ['VAA', "Va'a-o-Fonoti", 'UPOLU', -13.965, -171.55, 0.01],
    ] as [string, string, string, number, number, number][]
  ).map(area('WS')),
];

/**
 * Every regionCode in AREAS is one of these codes. The code is unique by itself, without the
 * country.
 */
export const REGIONS: readonly { code: string; name: string; countryCode: string }[] = [
  { code: 'MOMASE', name: 'Momase', countryCode: 'PG' },
  { code: 'HIGHLANDS', name: 'Highlands', countryCode: 'PG' },
  { code: 'SOUTHERN', name: 'Southern', countryCode: 'PG' },
  { code: 'ISLANDS', name: 'Islands', countryCode: 'PG' },
  { code: 'UPOLU', name: 'Upolu', countryCode: 'WS' },
  { code: 'SAVAII', name: "Savai'i", countryCode: 'WS' },
];

/**
 * A further country needs its name here as well as its areas and regions above.
 */
export const COUNTRY_NAMES: Readonly<Record<string, string>> = { PG: 'Papua New Guinea', WS: 'Samoa' };
