/*
 * Reads single facts out of a facility record whose field names differ from one server to the
 * next. Each reader tries the known names in order and turns the result into text or numbers, so
 * callers store or compare it without checking its shape. Country and currency support each other:
 * a missing country code is derived from the currency.
 */
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';

/** A facility as the servers send it, under whichever of its names; screens read further fields of their own. */
export interface FacilityRecord {
  _id?: string;
  id?: string;
  facilityId?: string;
  name?: string;
  facilityName?: string;
  hospitalName?: string;
  organizationType?: string;
  type?: string;
  facilityType?: string;
  email?: string;
  hasBirthManagement?: boolean;
  hasDeathManagement?: boolean;
  /**
   * Absent and null differ: storeParent leaves the stored parent alone when the field is missing,
   * but removes it when the field names none.
   */
  parentFacilityId?: string | null;
  currency?: string;
  settings?: { billing?: { currency?: string; taxRate?: number | string | null } } & Fields;
  country?: string;
  address?: string | Fields;
  countryCode?: string;
  countryIso2?: string;
  country_code?: string;
  latitude?: number;
  longitude?: number;
  isActive?: boolean;
  [more: string]: unknown;
}

/** Where a facility names no country, its currency tells it. */
export const CURRENCY_COUNTRY_FALLBACK: Readonly<Record<string, string>> = {
  PGK: 'PG',
  AUD: 'AU',
  NZD: 'NZ',
  FJD: 'FJ',
  SBD: 'SB',
  TOP: 'TO',
  WST: 'WS',
  VUV: 'VU',
};

/**
 * Accepts undefined, so the first entry of an empty list can be passed in unchecked.
 */
export const facilityIdOf = (facility: FacilityRecord | undefined): string =>
  asText(firstOf(facility?._id, facility?.id, facility?.facilityId));

export const facilityNameOf = (facility: FacilityRecord): string =>
  asText(firstOf(facility.name, facility.facilityName, facility.hospitalName));

export const facilityTypeOf = (facility: FacilityRecord): string =>
  asText(firstOf(facility.organizationType, facility.type, facility.facilityType));

/**
 * Both levels are tested because servers may leave out either; the empty object lets callers read
 * a field straight away.
 */
const billingOf = (facility: FacilityRecord): Fields => {
  const settings = isRecord(facility.settings) ? facility.settings : {};
  return isRecord(settings.billing) ? settings.billing : {};
};

export const billingCurrencyOf = (facility: FacilityRecord): string => asText(billingOf(facility).currency);

/** As text, ready to be stored; '' where the facility has none, which is not a rate of zero. */
export const taxRateOf = (facility: FacilityRecord): string => asText(billingOf(facility).taxRate);

/**
 * The last part of a comma-separated address counts as the country: '1 Beach Road, Suva, Fiji'
 * gives 'Fiji', while text without a comma gives ''.
 */
export function countryOf({ country, address }: FacilityRecord): string {
  if (country) return asText(country);
  if (isRecord(address)) return asText(address.country);
  const text = asText(address);
  return text.includes(',') ? text.slice(text.lastIndexOf(',') + 1).trim() : '';
}

/**
 * The billing currency is tried before the facility's own: with no code, billing in 'USD' and a
 * currency of 'AUD', the first lookup finds nothing and the second gives 'AU'.
 */
export function countryCodeOf(facility: FacilityRecord): string {
  const own = firstOf(facility.countryCode, facility.countryIso2, facility.country_code);
  if (own) return asText(own);
  const fallback = CURRENCY_COUNTRY_FALLBACK;
  return fallback[billingCurrencyOf(facility)] ?? fallback[asText(facility.currency)] ?? '';
}

/**
 * Either one may be undefined on its own; test for that and not for falsiness, since 0 is a valid
 * coordinate.
 */
export function coordinatesOf({ latitude, longitude }: FacilityRecord): { lat?: number; lng?: number } {
  return { lat: asNumber(latitude), lng: asNumber(longitude) };
}
