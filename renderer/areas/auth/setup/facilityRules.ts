import { COUNTRY_CALLING_CODES } from '#core/display/phones';
import { asNumber, asText } from '#core/kit/answers';
import { looksLikeEmail } from '#core/kit/words';
import { countryCodeOf } from './countries';
import { placeMissing } from './placeMissing';

/** What the facility step asks, kept while the set-up runs. */
export interface FacilityInfoValues {
  hospitalName: string;
  facilityType: string;
  phoneNumber: string;
  /** Also the address of its first administrator. */
  emailAddress: string;
  address: string;
  country: string;
  latitude: number | string;
  longitude: number | string;
  regionCode: string;
  districtCode: string;
  hasBirthManagement: boolean;
  linkedPharmacyId: string;
  linkedPharmacyName: string;
  linkedLaboratoryId: string;
  linkedLaboratoryName: string;
  organizationLicenseNumber: string;
  levelScheme: string;
  serviceLevel: string;
  primaryDepartmentCode: string;
  [more: string]: unknown;
}

export const emptyFacility = (facilityType: string): FacilityInfoValues => ({
  hospitalName: '',
  facilityType,
  phoneNumber: '',
  emailAddress: '',
  address: '',
  country: '',
  latitude: '',
  longitude: '',
  regionCode: '',
  districtCode: '',
  hasBirthManagement: facilityType === 'hospital',
  linkedPharmacyId: '',
  linkedPharmacyName: '',
  linkedLaboratoryId: '',
  linkedLaboratoryName: '',
  organizationLicenseNumber: '',
  levelScheme: '',
  serviceLevel: '',
  primaryDepartmentCode: '',
});

/** The first thing that keeps a step from going on, and the field that it concerns. */
export interface Problem {
  field: string;
  text: string;
}

/** The first failing check of a list, in its order. */
export function firstProblem(checks: readonly [field: string, failed: boolean, text: string][]) {
  const found = checks.find(([, failed]) => failed);
  return found && { field: found[0], text: found[2] };
}

export const isBlank = (value: unknown): boolean => asText(value).trim() === '';

/** A number typed without its "+" gets one; none stays none. */
export function internationalPhone(typed: string): string {
  const phone = typed.trim();
  return phone === '' || phone.startsWith('+') ? phone : `+${phone}`;
}

/** No country's code begins with 0: such a number, sent with a "+", would reach nobody. */
export function phoneProblem(typed: string, country = ''): string | undefined {
  const number = typed.trim();
  if (!/^[+(\s]*0/.test(number)) return undefined;
  const code = COUNTRY_CALLING_CODES[countryCodeOf(country)];
  const example = code ? `${code} ${number.replace(/^[+(\s0]+/, '')}` : '+675 321 0000';
  return `Begin with the country's code, such as ${example}.`;
}

/** The checks of the first page, which pharmacies have alone. */
function detailsProblem(values: FacilityInfoValues, label: string): Problem | undefined {
  const inPhone = phoneProblem(values.phoneNumber, values.country);
  return firstProblem([
    ['hospitalName', isBlank(values.hospitalName), `${label} name is required.`],
    ['emailAddress', isBlank(values.emailAddress), 'Email address is required.'],
    ['emailAddress', !looksLikeEmail(values.emailAddress.trim()), 'Please enter a valid email address.'],
    ['phoneNumber', inPhone !== undefined, inPhone ?? ''],
    ['address', isBlank(values.address), 'Address is required.'],
    ['country', !values.country, "Please select the facility's country."],
    [
      asNumber(values.latitude) === undefined ? 'latitude' : 'longitude',
      [values.latitude, values.longitude].some(each => asNumber(each) === undefined),
      placeMissing('facility'),
    ],
  ]);
}

const levelProblem = ({ levelScheme, serviceLevel }: FacilityInfoValues): Problem | undefined =>
  firstProblem([
    [
      'serviceLevel',
      levelScheme !== '' && serviceLevel === '',
      'Select a level for the chosen classification scheme, or set it to "Not specified".',
    ],
  ]);

type FacilityCheck =
  | { page: 1 | 2; problem: Problem }
  | { page: 2; problem?: undefined }
  | { page?: undefined; values: FacilityInfoValues };

interface FacilityPage {
  label: string;
  page: 1 | 2;
  pages: 1 | 2;
}

/** Where the facility step goes from its present page: to what is wrong, to its second page, or on. */
export function validateFacilityInfo(
  values: FacilityInfoValues,
  { label, page, pages }: FacilityPage,
): FacilityCheck {
  const inDetails = detailsProblem(values, label);
  if (inDetails) return { page: 1, problem: inDetails };
  if (page < pages) return { page: 2 };
  const inServices = levelProblem(values);
  if (inServices) return { page: 2, problem: inServices };
  return {
    values: {
      ...values,
      hospitalName: values.hospitalName.trim(),
      emailAddress: values.emailAddress.trim(),
      phoneNumber: internationalPhone(values.phoneNumber),
    },
  };
}
