import { asText, type Fields, firstOf } from '#core/kit/answers';
import { looksLikeEmail } from '#core/kit/words';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { validateUsername } from '../../services/usernameRules';
import type { FacilityContactDetails, FullProfile } from '../../services/userSettingsService';
import { USUAL_DIAL_CODE } from './dialCodes';

/** What a member of staff says about themselves. */
export interface StaffProfileForm {
  title: string;
  /** One text; split when it is saved. */
  fullName: string;
  username: string;
  email: string;
  phone: string;
  languages: string[];
  professionalSummary: string;
}

/** The answer under the names of the form. */
export function profileFormOf(profile: FullProfile): StaffProfileForm {
  const names = [profile.firstName, profile.lastName].map(asText).filter(Boolean).join(' ');
  return {
    title: asText(profile.title),
    fullName: names || asText(firstOf(profile.fullName, profile.name)),
    username: asText(profile.username),
    email: asText(profile.email),
    phone: asText(firstOf(profile.phone, profile.phoneNumber)),
    languages: Array.isArray(profile.languages) ? profile.languages.map(asText).filter(Boolean) : [],
    professionalSummary: asText(firstOf(profile.professionalSummary, profile.bio)),
  };
}

/** The stored key or address of the picture. */
export const pictureOf = (profile: FullProfile): string =>
  asText(firstOf(profile.profilePicture, profile.avatar, profile.profilePhoto));

function splitFullName(fullName: string): { firstName: string; lastName: string } {
  const [firstName = '', ...others] = fullName.trim().split(/\s+/);
  return { firstName, lastName: others.join(' ') };
}

/** What is sent: the names apart, everything else as it stands. */
export function profileBodyOf({ fullName, ...form }: StaffProfileForm): Fields {
  return { ...splitFullName(fullName), ...form };
}

/** What the frame around the page says of the person; a new address counts once it was verified. */
export function sessionFieldsOf(form: StaffProfileForm, isVerified: boolean): Partial<StoredSessionUser> {
  const { firstName, lastName } = splitFullName(form.fullName);
  const name = `${firstName} ${lastName}`.trim();
  return { firstName, lastName, name, username: form.username, ...(isVerified && { email: form.email }) };
}

const NO_CONTACTS: Required<FacilityContactDetails> = {
  contactPhone1: '',
  contactPhone1DialCode: USUAL_DIAL_CODE,
  contactPhone2: '',
  contactPhone2DialCode: USUAL_DIAL_CODE,
  contactEmail1: '',
  contactEmail2: '',
};

export type ContactForm = typeof NO_CONTACTS;

export function contactFormOf(details: FacilityContactDetails | null | undefined): ContactForm {
  const given = Object.keys(NO_CONTACTS).flatMap(name => {
    const value = asText(details?.[name as keyof ContactForm]);
    return value ? [[name, value]] : [];
  });
  const known: Partial<ContactForm> = Object.fromEntries(given);
  const { contactPhone1DialCode = USUAL_DIAL_CODE } = known;
  // Both telephones ring in the same house.
  return { ...NO_CONTACTS, contactPhone2DialCode: contactPhone1DialCode, ...known };
}

/** What keeps a profile from being saved, by field. What was there before is the server's to judge. */
export function profileProblems(
  saved: StaffProfileForm,
  edited: StaffProfileForm,
): Partial<Record<keyof StaffProfileForm, string>> {
  const problems: Partial<Record<keyof StaffProfileForm, string>> = {};
  if (!edited.fullName.trim()) problems.fullName = 'Enter your name.';
  if (edited.username !== saved.username) {
    const problem = validateUsername(edited.username, { required: true });
    if (problem) problems.username = problem;
  }
  if (edited.email !== saved.email && !looksLikeEmail(edited.email.trim()))
    problems.email = 'Enter an email address, like name@example.com.';
  return problems;
}
