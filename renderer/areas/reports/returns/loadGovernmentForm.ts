import { ApiError } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import type { DayRange } from '#core/kit/periods';
import { readGovernmentForm } from '../services/governmentReportsService';
import { unreported } from './formValues';
import type { GovernmentFormDefinition } from './governmentForms';

export interface LoadedForm {
  answer: Fields;
  /** What the server left out, by its name on the form. */
  missing: string[];
  /** The day on which it was counted: late entries and a running month still change it. */
  countedOn: string;
}

/** The answer of a form. One that holds nothing of it is none: drawn, it would say that nobody was ill. */
export async function loadGovernmentForm(
  form: GovernmentFormDefinition,
  days: DayRange,
  signal?: AbortSignal,
): Promise<LoadedForm> {
  const answer = await readGovernmentForm(form.id, days, signal);
  const { missing, isAll } = unreported(form, answer);
  if (isAll)
    throw new ApiError('The server sent an answer without any figures of this form. Please try again.');
  return { answer, missing, countedOn: today() };
}
