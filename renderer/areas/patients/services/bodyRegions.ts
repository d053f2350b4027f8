/*
 * Defines the vocabulary of body maps: regions, age bands, burn depths and mark types, with
 * lookups from a stored code to its label. The regions are built once on loading and indexed by
 * id; the figure's shapes and the burn calculations use the same ids. An age band picks both the
 * percent column for a region and the figure to draw. Label lookups mostly fall back to the code
 * itself, so an unknown value can still be shown.
 */
import { ageOf, type DateValue, timeNow } from '#core/kit/dates';

export type BodyView = 'front' | 'back';
export type AgeBand = 'infant' | 'age_1' | 'age_5' | 'age_10' | 'age_15' | 'adult';
export type BodyFigureName = 'adult' | 'child';
export type BurnDepth = 'superficial' | 'superficial_partial' | 'deep_partial' | 'full';

export const BODY_VIEWS: readonly BodyView[] = ['front', 'back'];

/** Percent of the body surface a part, from infants to adults, after Lund and Browder. */
export const REGION_PERCENT_BY_AGE = {
  head: [19, 17, 13, 11, 9, 7],
  thigh: [5.5, 6.5, 8, 8.5, 9, 9.5],
  leg: [5, 5, 5.5, 6, 6.5, 7],
  neck: [2, 2, 2, 2, 2, 2],
  anterior_trunk: [13, 13, 13, 13, 13, 13],
  posterior_trunk: [13, 13, 13, 13, 13, 13],
  buttock: [2.5, 2.5, 2.5, 2.5, 2.5, 2.5],
  genitalia: [1, 1, 1, 1, 1, 1],
  upper_arm: [4, 4, 4, 4, 4, 4],
  forearm: [3, 3, 3, 3, 3, 3],
  hand: [2.5, 2.5, 2.5, 2.5, 2.5, 2.5],
  foot: [3.5, 3.5, 3.5, 3.5, 3.5, 3.5],
} as const;

/**
 * Each row follows the order of AGE_BANDS, and rows for limbs and buttocks hold one side only.
 * Together with the shares in BODY_REGIONS every column adds up to 100: for adults 41 for head,
 * neck, trunk, buttocks and genitalia, plus twice 29.5 for the limbs. A changed number needs a
 * counterpart elsewhere in its column.
 */
export type BodyPart = keyof typeof REGION_PERCENT_BY_AGE;

export interface BodyRegion {
  /**
   * Stored in burn entries and marks, so a renamed id no longer matches old maps.
   */
  id: string;
  view: BodyView;
  part: BodyPart;
  /** How much of its part's percent it holds. */
  share: number;
  label: string;
}

const region = (id: string, view: BodyView, part: BodyPart, share: number, label: string): BodyRegion => ({
  id,
  view,
  part,
  share,
  label,
});

/**
 * The first word selects the percent row and goes into the id, the second is only for the label.
 */
const LIMB_PARTS: [part: BodyPart, word: string][] = [
  ['upper_arm', 'upper arm'],
  ['forearm', 'forearm'],
  ['hand', 'hand'],
  ['thigh', 'thigh'],
  ['leg', 'lower leg'],
  ['foot', 'foot'],
];

/**
 * Makes a front and a back region for each limb part, twelve a side.
 */
const limbs = (side: 'left' | 'right'): BodyRegion[] =>
  LIMB_PARTS.flatMap(([part, word]) =>
    BODY_VIEWS.map(view => {
      const label = `${side === 'left' ? 'Left' : 'Right'} ${word} (${view})`;
      // Front and back hold half each: an adult's left_thigh_front is 0.5 of 9.5, so 4.75 percent.
      return region(`${side}_${part}_${view}`, view, part, 0.5, label);
    }),
  );

/**
 * A share of 1 is for parts that appear in one view only. The trunk has a separate percent row for
 * front and back, so neither is halved.
 */
export const BODY_REGIONS: readonly BodyRegion[] = [
  region('head_front', 'front', 'head', 0.5, 'Face / front of head'),
  region('head_back', 'back', 'head', 0.5, 'Back of head'),
  region('neck_front', 'front', 'neck', 0.5, 'Front of neck'),
  region('neck_back', 'back', 'neck', 0.5, 'Back of neck'),
  region('anterior_trunk', 'front', 'anterior_trunk', 1, 'Chest and abdomen'),
  region('posterior_trunk', 'back', 'posterior_trunk', 1, 'Back'),
  region('left_buttock', 'back', 'buttock', 1, 'Left buttock'),
  region('right_buttock', 'back', 'buttock', 1, 'Right buttock'),
  region('genitalia', 'front', 'genitalia', 1, 'Genitalia'),
  ...limbs('left'),
  ...limbs('right'),
];

const REGIONS = new Map(BODY_REGIONS.map(each => [each.id, each]));

/**
 * Undefined for an unknown id; callers decide what that means, as regionPercent does with 0.
 */
export const bodyRegion = (id: string): BodyRegion | undefined => REGIONS.get(id);

export const regionLabel = (id: string): string => REGIONS.get(id)?.label ?? id;

/**
 * The position here is the column in REGION_PERCENT_BY_AGE, so the two must be reordered or
 * extended together.
 */
export const AGE_BANDS: readonly { value: AgeBand; label: string }[] = [
  { value: 'infant', label: 'Under 1 year' },
  { value: 'age_1', label: '1–4 years' },
  { value: 'age_5', label: '5–9 years' },
  { value: 'age_10', label: '10–14 years' },
  { value: 'age_15', label: '15–17 years' },
  { value: 'adult', label: 'Adult (18+)' },
];

/**
 * Upper limits that are themselves excluded, in rising order because the first match wins. Age 5
 * fails 1 and 5 and passes 10, giving age_5; from 18 on nothing matches and adult is used.
 */
const BAND_ENDS: [below: number, band: AgeBand][] = [
  [1, 'infant'],
  [5, 'age_1'],
  [10, 'age_5'],
  [15, 'age_10'],
  [18, 'age_15'],
];

/** The band of somebody born on that calendar date; null when the date is missing or unreadable. */
export function ageBandFromDob(dateOfBirth: DateValue, now: Date = timeNow()): AgeBand | null {
  const years = ageOf(dateOfBirth, now);
  // Compared with undefined, since an age of 0 is valid and means infant.
  if (years === undefined) return null;
  return BAND_ENDS.find(([below]) => years < below)?.[1] ?? 'adult';
}

/** The band that a map was made for: the stored one, else that of the patient's age on that day. */
export function ageBandOfMap(
  map: { ageGroup?: AgeBand | null; recordedAt?: string | null },
  dateOfBirth?: DateValue,
): AgeBand | null {
  if (map.ageGroup) return map.ageGroup;
  // A null date would otherwise be read as 1970; NaN makes it invalid, so the next line takes
  // today instead.
  const made = new Date(map.recordedAt ?? Number.NaN);
  return ageBandFromDob(dateOfBirth, Number.isNaN(made.getTime()) ? timeNow() : made);
}

/**
 * Ages 15 to 17 get the adult figure, although isChildBand still counts them as children for
 * fluids.
 */
const CHILD_FIGURE = ['infant', 'age_1', 'age_5', 'age_10'];

export const figureForAgeBand = (band: string | null | undefined): BodyFigureName =>
  CHILD_FIGURE.includes(band ?? '') ? 'child' : 'adult';

export const BURN_DEPTHS: readonly { value: BurnDepth; label: string; short: string }[] = [
  { value: 'superficial', label: 'Superficial (epidermal)', short: 'Superficial' },
  { value: 'superficial_partial', label: 'Superficial partial thickness', short: 'Superficial partial' },
  { value: 'deep_partial', label: 'Deep partial thickness', short: 'Deep partial' },
  { value: 'full', label: 'Full thickness', short: 'Full thickness' },
];

export const burnDepthLabel = (depth: string): string =>
  BURN_DEPTHS.find(each => each.value === depth)?.label ?? depth;

export const burnDepthShort = (depth: string): string =>
  BURN_DEPTHS.find(each => each.value === depth)?.short ?? depth;

/**
 * The value is multiplied with the region's percent in computeTbsa.
 */
export const BURN_FRACTIONS: readonly { value: number; label: string }[] = [
  { value: 1, label: 'Whole region' },
  { value: 0.75, label: '¾' },
  { value: 0.5, label: '½' },
  { value: 0.25, label: '¼' },
];

export const BODY_MAP_KINDS = { injury: 'Injury map', burn: 'Burn map', surgical: 'Surgical sites' } as const;

/**
 * The check for own keys keeps inherited names such as "toString" from passing as a kind.
 */
export const bodyMapKindLabel = (kind: string): string | undefined =>
  Object.hasOwn(BODY_MAP_KINDS, kind) ? BODY_MAP_KINDS[kind as 'burn'] : undefined;

export type MarkGroup = 'injury' | 'surgical' | 'any';

const mark = (value: string, label: string, group: MarkGroup) => ({ value, label, group });

/**
 * The group is compared with the kind of map. No type has the group burn, so a burn map is offered
 * only "other".
 */
export const BODY_MARK_TYPES = [
  mark('laceration', 'Laceration', 'injury'),
  mark('abrasion', 'Abrasion', 'injury'),
  mark('contusion', 'Contusion / bruise', 'injury'),
  mark('swelling', 'Swelling', 'injury'),
  mark('fracture', 'Fracture / deformity', 'injury'),
  mark('burn', 'Burn', 'injury'),
  mark('puncture', 'Puncture / stab', 'injury'),
  mark('bite', 'Bite', 'injury'),
  mark('gunshot', 'Gunshot wound', 'injury'),
  mark('pressure_ulcer', 'Pressure ulcer', 'injury'),
  mark('incision', 'Incision', 'surgical'),
  mark('drain', 'Drain', 'surgical'),
  mark('stoma', 'Stoma', 'surgical'),
  mark('planned_site', 'Planned operation site', 'surgical'),
  mark('other', 'Other', 'any'),
] as const;

const markType = (type: string) => BODY_MARK_TYPES.find(each => each.value === type);

export const markTypeLabel = (type: string): string => markType(type)?.label ?? type;

/**
 * An unknown type is treated like "other", which fits every map.
 */
export const markGroup = (type: string): MarkGroup => markType(type)?.group ?? 'any';

/** The types that fit a map, the one for everything else last. */
export const markTypesForKind = (kind: string) =>
  [kind, 'any'].flatMap(group => BODY_MARK_TYPES.filter(each => each.group === group));
