interface CountryBox {
  name: string;
  latMin: number;
  latMax: number;
  lngMin: number;
  lngMax: number;
}

/** Around all islands of each country. */
export const COUNTRY_BOUNDING_BOXES: Readonly<Record<string, CountryBox>> = {
  PG: { name: 'Papua New Guinea', latMin: -12, latMax: -0.7, lngMin: 140.8, lngMax: 159.6 },
  WS: { name: 'Samoa', latMin: -14.2, latMax: -13.3, lngMin: -173, lngMax: -171.2 },
};

export interface Position {
  latitude: number | '';
  longitude: number | '';
}

/** What speaks against a position that somebody typed. */
export function positionProblem({ latitude, longitude }: Position): string | undefined {
  if (latitude === '' || longitude === '' || !Number.isFinite(latitude) || !Number.isFinite(longitude))
    return 'Enter valid decimal coordinates (e.g. -13.8333, -171.7667)';
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180)
    return 'Latitude must be −90 to 90, Longitude −180 to 180';
  return undefined;
}

/** The country's name where a position lies outside it; its edges count as inside. */
export function outsideOf(countryCode: string | null, { latitude, longitude }: Position): string | undefined {
  const box = countryCode ? COUNTRY_BOUNDING_BOXES[countryCode.toUpperCase()] : undefined;
  if (!box || latitude === '' || longitude === '') return undefined;
  const isInside =
    latitude >= box.latMin && latitude <= box.latMax && longitude >= box.lngMin && longitude <= box.lngMax;
  return isInside ? undefined : box.name || countryCode || undefined;
}
