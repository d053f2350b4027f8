import { asText, type Fields } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import type { CounterReferral } from '../services/referral';
import { isBlank } from './joinedText';

interface ReplyField {
  key: string;
  label: string;
  /** Lines of its box; 0 is a short code. */
  rows: number;
}

export const COUNTER_REFERRAL_FIELDS: readonly ReplyField[] = [
  { key: 'findings', label: 'Findings', rows: 3 },
  { key: 'finalDiagnosis', label: 'Final diagnosis', rows: 1 },
  { key: 'finalDiagnosisIcd', label: 'ICD-10', rows: 0 },
  { key: 'procedures', label: 'Procedures / operations', rows: 2 },
  { key: 'treatment', label: 'Treatment given', rows: 2 },
  { key: 'medicationChanges', label: 'Medicine changes', rows: 2 },
  { key: 'followUpPlan', label: 'Follow-up plan', rows: 2 },
  { key: 'instructionsForReferrer', label: 'What the referring facility should do', rows: 2 },
  { key: 'reReferCriteria', label: 'When to refer again', rows: 1 },
];

/** The first thing that keeps a reply from being sent, or an empty text. Days are those of the workstation. */
export function validateCounterReferral(form: CounterReferral): string {
  const { findings, finalDiagnosis, followUpPlan, seenAt, reviewDate, returnForFollowUp } = form;
  if ([findings, finalDiagnosis, followUpPlan].every(isBlank))
    return 'Write the findings, the final diagnosis or the follow-up plan.';
  if (seenAt && seenAt > today()) return 'The day the patient was seen cannot be in the future.';
  if (reviewDate && seenAt && reviewDate < seenAt)
    return 'The review date is before the day the patient was seen.';
  if (returnForFollowUp && isBlank(followUpPlan))
    return 'Write the follow-up plan for the facility the patient returns to.';
  return '';
}

/** Only what a person entered: who wrote it and from where, the server knows. */
export function buildCounterReferralPayload(form: CounterReferral): Fields {
  const texts = COUNTER_REFERRAL_FIELDS.map(({ key }) => [key, asText(form[key]).trim()]);
  return {
    ...Object.fromEntries(texts.filter(([, text]) => text !== '')),
    ...(form.seenAt && { seenAt: form.seenAt }),
    ...(form.reviewDate && { reviewDate: form.reviewDate }),
    ...(form.returnForFollowUp && { returnForFollowUp: true }),
  };
}
