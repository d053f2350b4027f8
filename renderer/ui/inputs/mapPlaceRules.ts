/*
 * Turns answers of the map service into the flat records that the address field works with,
 * without calling the service itself. Found addresses or nearby places become a description of
 * text, village and country, which together with coordinates makes a MapPlace. pickedAddress turns
 * such a place into the change told to the form, and typedAddress makes the same shape from bare
 * text. Missing texts become empty strings and missing codes null.
 */
import type { FoundAddress, FoundPlace, MapPoint } from './mapService';

/** The address found for a point on the map. */
export interface MapPlace {
  latitude: number;
  longitude: number;
  formattedAddress: string;
  village: string;
  country: string;
  regionCode?: string;
  districtCode?: string;
}

type Description = Pick<MapPlace, 'formattedAddress' | 'village' | 'country'>;

const LOCALITIES = ['sublocality', 'neighborhood', 'locality'];

/**
 * The order of the answers decides, not that of the types: the first component having any of the
 * types wins, so a locality listed before a neighborhood is taken. Without a match the result is
 * empty.
 */
function componentOf(answers: readonly FoundAddress[], types: readonly string[]): string {
  const all = answers.flatMap(answer => answer.address_components ?? []);
  return all.find(part => part.types.some(type => types.includes(type)))?.long_name ?? '';
}

export const countryOf = (answers: readonly FoundAddress[]): string => componentOf(answers, ['country']);

export function describeAddress(answers: readonly FoundAddress[]): Description {
  const formattedAddress = answers[0]?.formatted_address ?? '';
  // Without a locality the text before the first comma serves: "12 Hill Road, Lae" gives "12 Hill
  // Road". With no answers at all this is an empty text.
  const village = componentOf(answers, LOCALITIES) || formattedAddress.split(',')[0]!;
  return { formattedAddress, village, country: countryOf(answers) };
}

/** A point without an address of its own is described by what lies beside it. */
export function describeNearby(nearby: FoundPlace, details?: FoundPlace | null): Description {
  // Details are preferred field by field, and an empty one falls back to the nearby place. The
  // country can only come from details.
  const { name = '', vicinity } = nearby;
  return {
    formattedAddress: details?.formatted_address || (vicinity ? `${name}, ${vicinity}` : name),
    village: details?.name || name,
    country: details ? countryOf([details]) : '',
  };
}

/** What the address field tells its form. */
export interface AddressChange {
  address: string;
  village: string;
  /** Null where the address was typed. */
  latitude: number | null;
  longitude: number | null;
  country: string;
  regionCode: string | null;
  districtCode: string | null;
}

export const typedAddress = (address: string): AddressChange => ({
  address,
  village: '',
  latitude: null,
  longitude: null,
  country: '',
  regionCode: null,
  districtCode: null,
});

export const pickedAddress = (place: MapPlace): AddressChange => ({
  address: place.formattedAddress || place.village || '',
  village: place.village || '',
  latitude: place.latitude,
  longitude: place.longitude,
  country: place.country || '',
  regionCode: place.regionCode ?? null,
  districtCode: place.districtCode ?? null,
});

export interface StartPoint extends Partial<MapPoint> {
  /** Text of the pin's bubble. */
  label?: string;
}

export function pointOf(start: StartPoint | null | undefined): MapPoint | undefined {
  // Tested for being finite and not for being truthy, since 0 is a valid latitude and longitude.
  // One coordinate alone makes no point.
  const { lat, lng } = start ?? {};
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat: lat!, lng: lng! } : undefined;
}
