/*
 * Converts an outside facility between its record, the text fields of a form and the body that is
 * sent. The payload omits empty fields, so a save cannot clear them; keptFields makes up for that
 * by comparing the form with the saved record and naming what stayed.
 */
import type { OutsideFacility } from '#core/access/policyRecords';

/** A place outside the platform as it is typed. */
export interface OutsideForm {
  name: string;
  countryCode: string;
  region: string;
  facilityType: string;
  address: string;
  phone: string;
  email: string;
  /**
   * Text, as the select works with strings; it becomes a number only in the payload.
   */
  estimatedTier: string;
  /** Separated by commas. */
  specialties: string;
  isOverseas: boolean;
}

export const EMPTY_OUTSIDE: OutsideForm = {
  name: '',
  countryCode: '',
  region: '',
  facilityType: '',
  address: '',
  phone: '',
  email: '',
  estimatedTier: '',
  specialties: '',
  isOverseas: false,
};

/**
 * A missing tier becomes an empty string, not "null" or "undefined", which would count as filled
 * in.
 */
export const outsideForm = (entry: OutsideFacility): OutsideForm => ({
  name: entry.name,
  countryCode: entry.countryCode,
  region: entry.region,
  facilityType: entry.facilityType,
  address: entry.address,
  phone: entry.phone,
  email: entry.email,
  estimatedTier: String(entry.estimatedTier ?? ''),
  specialties: entry.specialties.join(', '),
  isOverseas: entry.isOverseas,
});

/**
 * Fields that are sent trimmed but otherwise as typed; the others need a conversion of their own.
 */
const TEXTS = ['region', 'facilityType', 'address', 'phone', 'email'] as const;

/** What was emptied and stands there all the same: only what is filled in is sent. */
export function keptFields(form: OutsideForm, saved: OutsideFacility): string[] {
  // Brought into the shape of the form first, so that tier and specialties can be tested as text
  // like the rest.
  const held = outsideForm(saved);
  const names = [
    'region',
    'facilityType',
    'address',
    'phone',
    'email',
    'estimatedTier',
    'specialties',
  ] as const;
  // Blanks count as emptied: a phone of " " against a held "555 0101" is reported.
  return names.filter(name => !form[name].trim() && held[name]);
}

/** What is sent of an entry: only what is filled in. */
export function buildOutsideFacilityPayload(form: OutsideForm): Record<string, unknown> {
  const countryCode = form.countryCode.trim().toUpperCase();
  // An empty array adds nothing under flatMap, so a text of blanks leaves no pair behind.
  const texts = TEXTS.flatMap(name => {
    const text = form[name].trim();
    return text ? [[name, text]] : [];
  });
  const specialties = form.specialties
    .split(',')
    .map(each => each.trim())
    .filter(Boolean);
  // Name and isOverseas are present in every payload; a spread of an empty string or false adds no
  // key, which is how the others drop out.
  return {
    name: form.name.trim(),
    ...(countryCode && { countryCode }),
    ...Object.fromEntries(texts),
    ...(form.estimatedTier && { estimatedTier: Number(form.estimatedTier) }),
    ...(specialties.length > 0 && { specialties }),
    isOverseas: form.isOverseas === true,
  };
}
