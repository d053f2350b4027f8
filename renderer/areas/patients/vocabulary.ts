/*
 * Gives the codes of a patient's personal details, identity check and possible matches the words
 * shown for them. Each code maps to its label and, for identity and matches, to a second word for
 * the tone. The codes are the keys, so changing one affects stored or received values that use it,
 * while a label can change alone.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export const gender = vocabulary({
  male: ['Male'],
  female: ['Female'],
  other: ['Other'],
  unknown: ['Unknown'],
});

export const maritalStatus = vocabulary({
  single: ['Single'],
  married: ['Married'],
  de_facto: ['De facto'],
  separated: ['Separated'],
  divorced: ['Divorced'],
  widowed: ['Widowed'],
});

export const educationLevel = vocabulary({
  none: ['None'],
  primary: ['Primary'],
  secondary: ['Secondary'],
  college_technical: ['College / Technical'],
  tertiary: ['Tertiary'],
  vocational: ['Vocational'],
});

export const employmentStatus = vocabulary({
  unemployed: ['Unemployed'],
  self_employed: ['Self-employed'],
  formally_employed: ['Formally employed'],
  informally_employed: ['Informally employed'],
  student: ['Student'],
  volunteer: ['Volunteer'],
});

/**
 * Taken from the vocabularies above, so a level or status added there needs no second list here.
 */
export const EDUCATION_LEVELS = educationLevel.options;
export const EMPLOYMENT_STATUSES = employmentStatus.options;
/**
 * The function is taken off its object, so label has to work without being called on its
 * vocabulary.
 */
export const educationLevelLabel = educationLevel.label;
export const employmentStatusLabel = employmentStatus.label;

/** How certain it is who the patient is. */
export const identityStatus = vocabulary({
  verified: ['Verified', 'good'],
  partially_verified: ['Partially verified', 'warning'],
  not_verified: ['Not verified', 'neutral'],
});

/** Why a record may be the same person. */
export const patientMatch = vocabulary({
  inactive: ['Deactivated record', 'neutral'],
  atFacility: ['Already registered here', 'good'],
  identifier: ['Same ID number', 'critical'],
  demographic: ['Same name and date of birth', 'warning'],
  phone_dob_gender: ['Likely the same person', 'warning'],
  name_age: ['Same name, about the same age', 'warning'],
  newborn: ['Newborn, same family name', 'warning'],
  name: ['Same name, age not known', 'warning'],
  phone: ['Same phone, may be family', 'info'],
});
