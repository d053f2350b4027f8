import type { FormPlacement } from '#areas/forms/services/formPlaces';

interface Who {
  gender?: string;
  dateOfBirth?: string;
  encounterType?: string;
  /** Only "no" refuses: of a woman whom nobody has asked it is not known. */
  isPregnant?: boolean;
}

/** Why a place does not offer its form to somebody. What is not known of them refuses nothing. */
export function whyNotFor(
  { audience }: FormPlacement,
  { gender = '', dateOfBirth, encounterType, isPregnant }: Who,
) {
  const { sex = [], ageMinMonths = 0, ageMaxMonths = 9999, encounterTypes = [], pregnant } = audience ?? {};
  const months = dateOfBirth ? (Date.now() - Date.parse(dateOfBirth)) / 2_629_746_000 : undefined;
  const isOtherSex = ['female', 'male'].includes(gender) && sex.length > 0 && !sex.includes(gender);
  const isOtherVisit =
    encounterType !== undefined && encounterTypes.length > 0 && !encounterTypes.includes(encounterType);
  return [
    ...(isOtherSex ? [`it is for ${sex.join(' and ')} patients`] : []),
    ...(pregnant && (gender === 'male' || isPregnant === false) ? ['it is for pregnant patients'] : []),
    ...(months !== undefined && months < ageMinMonths ? ['the patient is too young'] : []),
    ...(months !== undefined && months >= ageMaxMonths + 1 ? ['the patient is too old'] : []),
    ...(isOtherVisit ? [`it is for ${encounterTypes.join(' and ')} visits`] : []),
  ];
}
