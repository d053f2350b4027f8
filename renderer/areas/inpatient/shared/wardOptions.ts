/*
 * Holds the choices for wards, beds and their equipment, with one helper turning lists of codes
 * into options of value and label.
 */
import { inWords } from '#core/kit/words';

/**
 * A label in `more` wins over the one made by inWords, so 'ed_resus_bays' reads 'ED Resuscitation
 * Bays'.
 */
const words = (codes: readonly string[], more: Record<string, string> = {}) =>
  codes.map(value => ({ value, label: more[value] ?? inWords(value) }));

/** Bed types, which a ward of the same type passes on to its beds. */
export const WARD_BED_TYPES = [
  'standard',
  'icu',
  'isolation',
  'pediatric',
  'maternity',
  'nicu',
  'ccu',
  'private',
  'semi_private',
  'incubator',
  'bassinet',
] as const;
export const BED_TYPES = words(WARD_BED_TYPES);

/**
 * WARD_TYPES spreads this list in at its end, so a type added here is offered there too.
 */
export const ED_WARD_TYPES: readonly string[] = ['emergency', 'ed_resus_bays'];
export const WARD_TYPES = words(
  [
    'general',
    'surgical',
    'pediatric',
    'maternity',
    'icu',
    'hdu',
    'nicu',
    'ccu',
    'isolation',
    'private',
    'semi_private',
    ...ED_WARD_TYPES,
  ],
  { ed_resus_bays: 'ED Resuscitation Bays' },
);

/**
 * The two restricting values have to match the keys in wardGenderWarning, or a ward with such a
 * policy would raise no warning.
 */
export const GENDER_POLICIES = [
  { value: 'mixed', label: 'Everybody' },
  { value: 'female_only', label: 'Female Only' },
  { value: 'male_only', label: 'Male Only' },
];

/** Further things that may stand at a bed. */
export const BED_EQUIPMENT_OPTIONS = [
  'IV Pump',
  'Nurse Call Button',
  'Bedside Commode',
  'Pressure Mattress',
  'Telemetry',
  'Infusion Pump',
  'Bedside Table',
  'Privacy Curtain',
  'Adjustable Bed Frame',
  'Bedpan',
  'Wheelchair Access',
  'Fall Mat',
];
