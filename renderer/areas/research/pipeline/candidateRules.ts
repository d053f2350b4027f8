import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import type { Candidate, Finding } from '../services/researchRecords';
import { canFailScreening } from '../services/researchRules';

/** The stages of whoever has agreed to take part. */
export const TAKES_PART: readonly string[] = ['consented', 'enrolled'];

/** Taking part has an answer of its own; the one about research contact then speaks of other studies. */
export const isDeclined = ({ stage, contact }: Pick<Candidate, 'stage' | 'contact'>): boolean =>
  contact?.status === 'no' && !TAKES_PART.includes(stage);

/** Participants can have died, too: their stage doesn't tell. */
export const hasDied = ({ deceased, screenFailReason }: Candidate): boolean =>
  deceased || screenFailReason === 'died';

/** Why nobody may speak to this person about the trial; it stands above all else. */
export function noContactReason(candidate: Candidate): string | undefined {
  if (hasDied(candidate)) return 'This patient has died. Nobody calls the family about the trial.';
  if (candidate.withdrawn) return 'Withdrew from the trial. No further contact about it.';
  if (isDeclined(candidate))
    return 'Asked not to be contacted about research. Do not call, write to or visit this person.';
  return undefined;
}

/** What still keeps a candidate from being contacted, or from taking part. */
export function openAnswers({ questions }: Pick<Candidate, 'questions'>): number {
  return questions.filter(({ answer }) => answer === null).length;
}

/** "2 criteria speak against taking part: …" */
export const concernText = (against: readonly string[]): string =>
  `${counted(against.length, 'criterion speaks', 'criteria speak')} against taking part: ${against.join(', ')}`;

export const answersMissing = (count: number | undefined): string =>
  count ? `${counted(count, 'answer')} missing` : '';

/** "8.9 % on 11 Nov 2026", "E11.9 since 14 Feb 2019"; nothing was found of what would speak against it. */
export function foundText({ found, at, isSince }: Finding): string {
  if (!found) return 'None found';
  return at ? `${found} ${isSince ? 'since' : 'on'} ${formatDay(at)}` : found;
}

/** One quiet line about a candidate in the list of their stage. */
export const lineOf = (candidate: Candidate): string => {
  if (hasDied(candidate)) return 'Has died';
  if (candidate.withdrawn) return 'Withdrawn';
  if (noContactReason(candidate)) return 'Asked not to be contacted';
  return (
    answersMissing(canFailScreening(candidate.stage) ? candidate.openQuestions : 0) ||
    (candidate.referredByName && `Referred by ${candidate.referredByName}`) ||
    candidate.assignedToName
  );
};
