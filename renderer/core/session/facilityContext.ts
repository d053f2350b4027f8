import { raise } from '#core/events/windowEvents';
import { asNumber } from '#core/kit/answers';
import { readJson, readKey, removeKeys, type SessionKey, writeKey } from './sessionKeys';

export type FeatureState = 'enabled' | 'read_only' | 'disabled' | 'locked_on' | 'locked_off';

/** Which modules the facility may use, as its server decided. */
export interface FacilityFeatures {
  features?: Record<string, FeatureState>;
  featuresVersion?: string | number;
  levelLabel?: string;
  levelCode?: string;
  schemeName?: string;
  /** The service level is not confirmed yet. */
  provisional?: boolean;
  /** The facility is not under feature control. */
  legacy?: boolean;
  [more: string]: unknown;
}

const given = (key: SessionKey) => readKey(key) || undefined;

export const getFacilityId = (): string | undefined => readKey('velto_facility_id');
export const getFacilityType = (): string | undefined => readKey('velto_facility_type');
export const getFacilityName = (): string | undefined => readKey('velto_facility_name');
export const getFacilityCountry = (): string | undefined => given('velto_facility_country');
export const getFacilityCountryCode = (): string | undefined => given('velto_facility_country_code');
export const getParentFacilityId = (): string | undefined => given('velto_parent_facility_id');
export const getLaboratoryId = (): string | undefined => given('velto_laboratory_id');
export const getCurrency = (): string => given('velto_currency') ?? 'USD';
export const getTaxRate = (): number => Number.parseFloat(readKey('velto_tax_rate') ?? '') || 0;

export function getFacilityLocation(): { lat: number; lng: number } | undefined {
  const lat = asNumber(readKey('velto_facility_lat'));
  const lng = asNumber(readKey('velto_facility_lng'));
  return lat === undefined || lng === undefined ? undefined : { lat, lng };
}

/** Facilities that never said so register births when they are hospitals. */
export function isBirthManagementEnabled(): boolean {
  const flag = readKey('velto_birth_management');
  return flag === undefined ? getFacilityType() === 'hospital' : flag === 'true';
}

export const isDeathManagementEnabled = (): boolean => readKey('velto_death_management') !== 'false';

let parsed: { text?: string; features?: FacilityFeatures } = {};

/** Asked for many times in one drawing of a screen, so the same text is parsed once. */
export function getStoredFacilityFeatures(): FacilityFeatures | undefined {
  const text = readKey('velto_facility_features');
  if (text !== parsed.text)
    parsed = { text, features: readJson<FacilityFeatures>('velto_facility_features') };
  return parsed.features;
}

export function setFacilityName(name?: string): void {
  if (!name) return;
  writeKey('velto_facility_name', name);
  raise('velto:facility-renamed');
}

/** What the facility's own settings say from now on; a rate of zero is one. */
export function setFacilityBilling(currency: string, taxRate: number): void {
  writeKey('velto_currency', currency);
  writeKey('velto_tax_rate', String(taxRate));
}

export function setLaboratoryId(laboratoryId?: string): void {
  if (laboratoryId) writeKey('velto_laboratory_id', laboratoryId);
}

/** Keeps the facility's features, or forgets them, and has every screen that asks for them drawn anew. */
export function storeFacilityFeatures(features?: FacilityFeatures): void {
  if (features) writeKey('velto_facility_features', JSON.stringify(features));
  else removeKeys(['velto_facility_features']);
  raise('velto:features-changed', features ?? null);
}
