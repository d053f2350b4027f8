/*
 * Holds two pure rules of the builder's settings: which active forms count at discharge and at
 * which places, and which sentence explains the limits of a facility.
 */
import { DISCHARGE_CHECK_PLACES } from '../services/builderWords';
import type { FormBuilderSettings } from '../services/customFormsService';
import type { CustomFormSummary, FormBuilderMeta } from '../services/formBuilding';

/** The live forms that a discharge looks for, and where. */
export function formsAtDischarge(
  forms: readonly CustomFormSummary[],
): { _id: string; name: string; places: string[] }[] {
  return forms.flatMap(({ _id, name, status, placements }) => {
    // A placement counts only if all five conditions hold, so a required and active one still
    // drops out when it is asked once per day.
    const counted = placements.filter(
      ({ touchpoint, requirement, isActive, suspendedReason, frequency }) =>
        requirement === 'required' &&
        isActive === true &&
        !suspendedReason &&
        frequency !== 'once_per_day' &&
        DISCHARGE_CHECK_PLACES.has(touchpoint),
    );
    if (status !== 'active' || counted.length === 0) return [];
    // Three counted placements on two touchpoints give one entry with two places.
    return [{ _id, name, places: [...new Set(counted.map(({ touchpoint }) => touchpoint))] }];
  });
}

/** Where the limits of a facility come from. */
export function limitsText(
  { limitsOverridden }: Pick<FormBuilderSettings, 'limitsOverridden'>,
  { legacy, levelLabel, canonicalTier }: FormBuilderMeta['facility'],
): string {
  if (limitsOverridden) return 'These limits were set for your facility by the Platform Admin.';
  // The order decides: an override wins over everything, and a legacy facility gets the standard
  // text even if it has a level. Otherwise the label goes before the tier number.
  if (legacy || (!levelLabel && !canonicalTier))
    return 'Your facility has no service level yet, so these are the standard limits. Ask the Platform Admin to set your level, or different limits, if they do not fit.';
  const level = levelLabel || `Tier ${canonicalTier}`;
  return `These limits come from your facility’s service level (${level}). Ask the Platform Admin if you need more.`;
}
