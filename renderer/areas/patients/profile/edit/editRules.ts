import { asNumber, asText, type Fields } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { normalizeUserRoles } from '#core/kit/roles';
import { isSameText } from '#core/kit/words';
import type { Patient } from '../../services/patient';
import { PATIENT_UPDATE_FIELDS, storedText } from '../../services/patientRecord';
import type { ListedDiagnosis } from '../../shared/diagnosis/listedDiagnosis';
import { digitsOf, splitPhone } from '../../shared/phoneNumbers';

const TEXT_FIELDS = [
  'firstName',
  'middleName',
  'lastName',
  'gender',
  'dateOfBirth',
  'nationalId',
  'passportNumber',
  'placeOfBirth',
  'bloodGroup',
  'nationality',
  'maritalStatus',
  'phoneNumber',
  'email',
  'address',
  'village',
  'district',
  'state',
  'llg',
  'geoWard',
  'island',
  'emergencyContactName',
  'emergencyContactRelationship',
  'emergencyContactPhone',
  'occupation',
  'educationLevel',
  'employmentStatus',
  'employerName',
  'employerAddress',
  'insuranceProvider',
  'insurancePolicyNumber',
  'condition',
  'birthCertificateNumber',
  'driverLicenseNumber',
  'npfNumber',
  'voterId',
  'phoneCountryCode',
  'lat',
  'long',
  'preferredLanguage',
  'religion',
  'ethnicity',
  'alternatePhone',
  'regionCode',
  'districtCode',
  'unknownPatientNotes',
] as const;

export type EditTextField = (typeof TEXT_FIELDS)[number];

/** The record's own fields; allergies and conditions are lists with entries of their own. */
export interface PatientEditForm extends Record<EditTextField, string> {
  dateOfBirthEstimated: boolean;
  isUnknownPatient: boolean;
}

export function editFormOf(patient: Patient): PatientEditForm {
  const texts = TEXT_FIELDS.map(name => [name, asText(patient[name])] as const);
  return {
    ...(Object.fromEntries(texts) as Record<EditTextField, string>),
    dateOfBirth: dateOnly(patient.dateOfBirth),
    dateOfBirthEstimated: patient.dateOfBirthEstimated,
    isUnknownPatient: patient.isUnknownPatient,
  };
}

/** Both names are others than those under which an unknown patient was registered ("Unknown 376"). */
const isNamed = (before: PatientEditForm, form: PatientEditForm) =>
  (['firstName', 'lastName'] as const).every(name => form[name].trim() && form[name] !== before[name]);

/**
 * A guessed day that somebody replaces is known, unless they say that theirs is a guess, too; whoever gets a name is no
 * unknown patient any more.
 */
export function withField(
  before: PatientEditForm,
  form: PatientEditForm,
  name: string,
  value: string | boolean,
): PatientEditForm {
  const { dateOfBirth: stored, dateOfBirthEstimated: wasGuessed } = before;
  const isReplaced = name === 'dateOfBirth' && wasGuessed && form.dateOfBirth === stored && value !== stored;
  const dateOfBirthEstimated = form.dateOfBirthEstimated && !isReplaced;
  const next = { ...form, dateOfBirthEstimated, [name]: value };
  const isIdentified = form.isUnknownPatient && !isNamed(before, form) && isNamed(before, next);
  return isIdentified ? { ...next, isUnknownPatient: false } : next;
}

/** How the patient is, is a doctor's word. */
export const maySetCondition = (user: { role?: unknown; roles?: unknown }): boolean =>
  normalizeUserRoles(user).some(role => role === 'doctor' || role === 'super admin');

function phoneChanges({ phoneNumber, phoneCountryCode }: PatientEditForm): Fields {
  const code = digitsOf(phoneCountryCode);
  if (!digitsOf(phoneNumber)) return { phoneNumber: '', ...(code && { phoneCountryCode: `+${code}` }) };
  if (!code && !/^\s*(\+|00)/.test(phoneNumber)) return { phoneNumber: digitsOf(phoneNumber) };
  return splitPhone(phoneNumber, phoneCountryCode);
}

/** Cleared, they cannot be told from never given. */
const NEVER_EMPTY = ['dateOfBirth', 'lat', 'long'];
const NULL_WHEN_EMPTY = ['educationLevel', 'employmentStatus'];

/** What is sent of the form: only what was changed, so that nobody's other change is undone. */
export function recordChanges(
  before: PatientEditForm,
  after: PatientEditForm,
  { canSetCondition }: { canSetCondition: boolean },
): Fields {
  const names = Object.keys(after) as (keyof PatientEditForm)[];
  const changed = new Set<string>(names.filter(name => after[name] !== before[name]));
  if (!canSetCondition) changed.delete('condition');
  const body: Fields = {};
  for (const name of names) {
    if (!changed.has(name) || !PATIENT_UPDATE_FIELDS.includes(name)) continue;
    const value = typeof after[name] === 'string' ? storedText(name, after[name]) : after[name];
    if (value === '' && NEVER_EMPTY.includes(name)) continue;
    if (value === '' && NULL_WHEN_EMPTY.includes(name)) body[name] = null;
    else body[name] = name === 'lat' || name === 'long' ? asNumber(value) : value;
  }
  if (changed.has('phoneNumber') || changed.has('phoneCountryCode')) Object.assign(body, phoneChanges(after));
  return body;
}

export interface EditProblem {
  field: keyof PatientEditForm;
  message: string;
}

/** Newborns have no first name yet, and whoever changes only how to reach somebody can give them none. */
const isNameless = ({ firstName, isUnknownPatient }: PatientEditForm) =>
  !firstName.trim() && !isUnknownPatient;

export function checkEdit(form: PatientEditForm, before: PatientEditForm): EditProblem | undefined {
  if (isNameless(form) && !isNameless(before))
    return { field: 'firstName', message: 'A first name is required.' };
  for (const name of ['lat', 'long'] as const)
    if (form[name].trim() && asNumber(form[name]) === undefined)
      return { field: name, message: 'This must be a number such as -9.48.' };
  return undefined;
}

/** A condition that has been saved meanwhile gets its record's identifier, so that it is not saved again. */
export const withSavedIds = (
  list: readonly ListedDiagnosis[],
  saved: readonly ListedDiagnosis[],
): ListedDiagnosis[] =>
  list.map(each =>
    each.id ? each : { ...each, id: saved.find(one => isSameText(one.name, each.name))?.id },
  );
