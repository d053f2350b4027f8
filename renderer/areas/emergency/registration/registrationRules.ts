import type { Fields } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import type { Problems } from '#ui/dialogs/useDraft';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import { emergencyPriorityOf } from '../services/triageCategories';

/** How the patient is named: nobody knows, a record or a number, or somebody new. */
export type Way = 'quick' | 'search' | 'register';

/** How and from where the patient came; a referral says more. */
export interface PresentationDetails {
  modeOfArrival: string;
  visitationType: string;
  presentationDateTime: string;
  referralFacility: string;
  referralDateTime: string;
  referringPersonType: string;
  indicationsForReferral: string[];
}

export interface EmergencyRegistrationForm extends PresentationDetails {
  way: Way;
  /** Of a quick registration: nobody knows who it is. */
  unidentified: boolean;
  chiefCondition: string;
  /** critical, urgent, semi-urgent, non-urgent, minimal. */
  triageLevel: string;
  symptoms: string;
  picked: FoundPatient | null;
  /** A number read at the desk; the server finds whose it is. */
  searchId: string;
  firstName: string;
  lastName: string;
  dateOfBirth: string;
  gender: string;
  village: string;
  phoneNumber: string;
  departmentId: string;
  doctorId: string;
}

export const EMPTY_REGISTRATION: EmergencyRegistrationForm = {
  way: 'quick',
  unidentified: true,
  chiefCondition: '',
  triageLevel: '',
  symptoms: '',
  picked: null,
  searchId: '',
  firstName: '',
  lastName: '',
  dateOfBirth: '',
  gender: '',
  village: '',
  phoneNumber: '',
  departmentId: '',
  doctorId: '',
  modeOfArrival: '',
  visitationType: '',
  presentationDateTime: '',
  referralFacility: '',
  referralDateTime: '',
  referringPersonType: '',
  indicationsForReferral: [],
};

const namesOf = (form: EmergencyRegistrationForm) =>
  `${form.firstName.trim()} ${form.lastName.trim()}`.trim();

const isNamed = (form: EmergencyRegistrationForm): boolean =>
  (form.way === 'register' || !form.unidentified) && namesOf(form) !== '';

/** Whom a registration is about, for whoever has to tell it from another. */
export function nameOfArrival(form: EmergencyRegistrationForm): string {
  const number = form.searchId.trim();
  if (form.way === 'search')
    return form.picked ? patientName(form.picked) : number || 'somebody not found yet';
  if (isNamed(form)) return namesOf(form);
  const complaint = [form.chiefCondition, form.symptoms.trim()].filter(Boolean).join(': ');
  return complaint ? `somebody without a name (${complaint})` : 'somebody without a name yet';
}

/** Of two without a name who come from one accident somebody may write the very same words. */
const isTellingWho = (form: EmergencyRegistrationForm): boolean =>
  form.way === 'search' ? form.picked !== null || form.searchId.trim() !== '' : isNamed(form);

/** Whether two registrations are of one person who came once. */
export const isOfSameArrival = (one: EmergencyRegistrationForm, other: EmergencyRegistrationForm): boolean =>
  isTellingWho(one) &&
  nameOfArrival(one).toLowerCase() === nameOfArrival(other).toLowerCase() &&
  (one.dateOfBirth === other.dateOfBirth || !one.dateOfBirth || !other.dateOfBirth);

/** Numbers that only hold on this platform; any other is a government ID or a passport. */
const isPlatformId = (typed: string): boolean => /^vel-/i.test(typed.trim());

/** Without the country's code: land lines have seven digits here, mobile numbers eight. */
export const isValidPhone = (typed: string): boolean =>
  typed.trim() === '' || /^\d{5,8}$/.test(typed.replace(/[\s-]/g, ''));

export function checkRegistration(form: EmergencyRegistrationForm): Problems<EmergencyRegistrationForm> {
  const problems: Problems<EmergencyRegistrationForm> = {};
  if (!form.triageLevel) problems.triageLevel = 'Please select a triage level';
  if (form.way === 'quick') {
    if (!form.symptoms.trim() && !form.chiefCondition) problems.symptoms = 'Please enter the chief complaint';
    return problems;
  }
  if (!form.chiefCondition) problems.chiefCondition = 'Please select a condition';
  if (!form.symptoms.trim()) problems.symptoms = 'Please enter symptoms';
  if (form.way === 'search' && !form.picked && !form.searchId.trim())
    problems.searchId = 'Please enter a Velto ID, Government ID, or Passport Number';
  if (form.way === 'search' && form.picked && patientDeath(form.picked))
    problems.picked =
      'This patient is recorded as deceased. Choose another record, or register them as new or unidentified.';
  if (form.way === 'register') {
    const missing =
      'Please select a patient from search results or fill in First Name and Last Name to register a new patient.';
    if (!form.firstName.trim()) problems.firstName = missing;
    else if (!form.lastName.trim()) problems.lastName = missing;
    if (!isValidPhone(form.phoneNumber)) problems.phoneNumber = 'Please enter a valid phone number.';
  }
  return problems;
}

/** Without what nobody entered. */
const given = (fields: Fields): Fields =>
  Object.fromEntries(
    Object.entries(fields).filter(
      ([, value]) =>
        value !== undefined &&
        value !== '' &&
        value !== null &&
        !(Array.isArray(value) && value.length === 0),
    ),
  );

const birthMoment = (day: string) => (/^\d{4}-\d{2}-\d{2}$/.test(day) ? `${day}T00:00:00.000Z` : day);
const GENDERS = ['male', 'female', 'other', 'unknown'];

export function newPatientOf(form: EmergencyRegistrationForm, facilityId?: string | null): Fields {
  const gender = form.gender.toLowerCase();
  return given({
    firstName: form.firstName.trim(),
    lastName: form.lastName.trim(),
    dateOfBirth: birthMoment(form.dateOfBirth),
    gender: GENDERS.includes(gender) ? gender : 'unknown',
    phoneNumber: form.phoneNumber.trim(),
    village: form.village.trim(),
    facilityId,
  });
}

export function quickRequest(form: EmergencyRegistrationForm): Fields {
  const { unidentified } = form;
  return {
    triageLevel: emergencyPriorityOf(form.triageLevel),
    // The request has one field for both: "Labour" must not go for what somebody wrote beside it.
    chiefComplaint: [form.chiefCondition, form.symptoms.trim()].filter(Boolean).join(': '),
    unidentified,
    ...(!unidentified &&
      given({
        firstName: form.firstName.trim(),
        lastName: form.lastName.trim(),
        phoneNumber: form.phoneNumber.trim(),
        gender: form.gender,
        dateOfBirth: birthMoment(form.dateOfBirth),
      })),
  };
}

/** Times are typed as the clock on the wall shows them. */
const momentOf = (typed: string) => parseMoment(typed)?.toISOString();

function presentationOf(form: EmergencyRegistrationForm): Fields | undefined {
  const { modeOfArrival, visitationType } = form;
  const presentationDateTime = momentOf(form.presentationDateTime);
  const details = given({ modeOfArrival, visitationType, presentationDateTime });
  if (Object.keys(details).length === 0) return undefined;
  const { referralFacility, referringPersonType, indicationsForReferral } = form;
  const referralDateTime = momentOf(form.referralDateTime);
  return {
    ...details,
    ...(visitationType === 'referral' &&
      given({ referralFacility, referralDateTime, referringPersonType, indicationsForReferral })),
  };
}

interface VisitFacts {
  /** The record of the patient, where one is known. */
  patientId?: string;
  departmentName?: string;
  facilityId?: string | null;
  arrivalDate: string;
}

/** The new emergency visit as it is sent; the patient is named in exactly one way. */
export type EmergencyVisitRequest = Fields;

export function visitRequest(form: EmergencyRegistrationForm, facts: VisitFacts): EmergencyVisitRequest {
  const typed = form.searchId.trim();
  const symptoms = form.symptoms.trim();
  const who = facts.patientId
    ? { patientId: facts.patientId }
    : isPlatformId(typed)
      ? { mrn: typed }
      : { nationalId: typed };
  return given({
    ...who,
    arrivalDate: facts.arrivalDate,
    chiefComplaint: form.chiefCondition || 'Emergency',
    presentingSymptoms: symptoms,
    priority: emergencyPriorityOf(form.triageLevel),
    notes: symptoms && `${facts.departmentName || 'Emergency'}: ${symptoms}`,
    facilityId: facts.facilityId,
    isFastTrack: true,
    estimatedWaitTime: 15,
    presentationDetails: presentationOf(form),
  });
}
