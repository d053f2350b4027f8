/*
 * Holds the rules and wording of the patient registry that need no component: the vocabularies for
 * badges, the check of a walk-in, the comparisons of people, and the texts for candidates and
 * outcomes. The form and the review list both draw on it, so a candidate reads the same in either
 * place.
 */
import { dateOnly, formatDay, today } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { Problems } from '#ui/dialogs/useDraft';
import type { MatchCandidate, RegistrationAnswer, WalkIn } from '../services/patientIndexService';

/**
 * The review list offers its buttons for any status missing here, so a new final status needs an
 * entry, or its tasks go on looking undecided.
 */
export const DEDUP_REVIEW_STATUSES = vocabulary({
  pending: ['Needs Review', 'warning'],
  resolved_linked: ['Linked', 'good'],
  resolved_new: ['Created New', 'good'],
  rejected: ['Rejected'],
});

/** What the index says of somebody before they are registered. */
export const MATCH_DECISIONS = vocabulary({
  match: ['Existing patient', 'good'],
  review: ['Ambiguous — would go to review', 'warning'],
  new: ['No match — would create new', 'good'],
});

export const NEW_WALK_IN: WalkIn = {
  firstName: '',
  lastName: '',
  dateOfBirth: '',
  gender: '',
  phoneNumber: '',
  nationalId: '',
  village: '',
  email: '',
};

/**
 * A condition that does not hold spreads false, which adds nothing, so a valid person gives an
 * empty object. Dates are compared as text, which needs the year first on both sides; an empty
 * date is never the greater one, so the date of birth may be left out.
 */
export const checkWalkIn = (person: WalkIn): Problems<WalkIn> => ({
  ...(!person.firstName.trim() && { firstName: 'Enter the first name.' }),
  ...(!person.lastName.trim() && { lastName: 'Enter the last name.' }),
  ...(!person.gender && { gender: 'Choose the gender.' }),
  ...(person.dateOfBirth > today() && { dateOfBirth: 'Date of birth cannot be in the future' }),
});

/**
 * Compares the exact text: "Mary" and "Mary " differ, and so would equal fields in another order.
 * Both sides therefore have to keep the field order of NEW_WALK_IN.
 */
export const isSamePerson = (a: WalkIn, b: WalkIn): boolean => JSON.stringify(a) === JSON.stringify(b);

/**
 * " Mary Ann " gives "mary", which is found in "Mary Kila", so that is no other name; "John" is
 * not found there. A candidate without a name always counts as another one.
 */
const firstWord = (name: string) => name.trim().toLowerCase().split(/\s+/)[0] ?? '';

/** Twins share all but their first names: a record under another one is somebody else's until a person has looked. */
export const hasOtherName = ({ firstName }: WalkIn, { name = '' }: MatchCandidate): boolean =>
  !name.toLowerCase().split(/\s+/).includes(firstWord(firstName));

/** "Mary Kila · DOB 12 May 1980 · female · Phone 7012 · Nat. ID 33" */
export const candidateText = ({ name, gender, phone, nationalId, dateOfBirth }: MatchCandidate): string =>
  [
    name || 'Unnamed patient',
    dateOfBirth && `DOB ${formatDay(dateOnly(dateOfBirth))}`,
    gender,
    phone && `Phone ${phone}`,
    nationalId && `Nat. ID ${nationalId}`,
  ]
    .filter(Boolean)
    .join(' · ');

const SAID: Record<string, string> = {
  match: 'Existing patient found — no duplicate created',
  review: 'Ambiguous — sent to dedup review',
};
export const registrationNotice = ({ decision = '' }: RegistrationAnswer): string =>
  SAID[decision] ?? 'New patient registered';

/** What became of a registration, in one line. */
export function registrationOutcome(
  { decision, patient = {}, taskId }: RegistrationAnswer,
  isReviewer: boolean,
): string {
  // Reads like "Mary Kila (p7)".
  const who = `${[patient.firstName, patient.lastName].filter(Boolean).join(' ')} (${patient.id ?? ''})`;
  if (decision === 'match') return `→ Used existing patient: ${who}`;
  if (decision === 'new') return `→ New patient created: ${who}`;
  if (decision === 'review')
    return isReviewer
      ? `→ Dedup review task created (${taskId ?? ''}) — see the Dedup Review tab`
      : '→ An administrator decides whether this is somebody known. You are told then.';
  // With an empty outcome the next form shows its hint to search first.
  return '';
}
