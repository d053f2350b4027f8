import type { FormPlacement } from '#areas/forms/services/formPlaces';

interface Who {
  gender?: string;
  dateOfBirth?: string;
  encounterType?: string;
}

/** Why a place does not offer its form to somebody. What is not known of them refuses nothing. */
export function whyNotFor({ audience }: FormPlacement, { gender = '', dateOfBirth, encounterType }: Who) {
  const { sex = [], ageMinMonths = 0, ageMaxMonths = 9999, encounterTypes = [] } = audience ?? {};
  const months = dateOfBirth ? (Date.now() - Date.parse(dateOfBirth)) / 2_629_746_000 : undefined;
  const isOtherSex = ['female', 'male'].includes(gender) && sex.length > 0 && !sex.includes(gender);
  const isOtherVisit =
    encounterType !== undefined && encounterTypes.length > 0 && !encounterTypes.includes(encounterType);
  return [
    ...(isOtherSex ? [`it is for ${sex.join(' and ')} patients`] : []),
    ...(months !== undefined && months < ageMinMonths ? ['the patient is too young'] : []),
    ...(months !== undefined && months >= ageMaxMonths + 1 ? ['the patient is too old'] : []),
    ...(isOtherVisit ? [`it is for ${encounterTypes.join(' and ')} visits`] : []),
  ];
}
