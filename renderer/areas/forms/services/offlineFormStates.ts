import { timeNow, toIsoDay } from '#core/kit/dates';
import type { AvailableForm, FormPlaceContext } from './formPlaces';

interface FilledForm {
  id: string;
  formCode: string;
  encounterId?: string;
  submittedAt?: string;
  submittedByName?: string;
  status?: string;
  current?: boolean;
  isSigned?: boolean;
}

const dayOf = (time: string | undefined) => toIsoDay(new Date(time ?? 0));

/**
 * Without a connection the server does not say what was filled, but the device's copy of the patient's list does: a
 * form that may be filled once must not be filled again, since the server would refuse it hours later.
 */
export function withFilledForms(
  forms: readonly AvailableForm[],
  entries: readonly FilledForm[],
  { encounterId }: Pick<FormPlaceContext, 'encounterId'>,
  now = timeNow(),
): AvailableForm[] {
  const counted = entries
    .filter(({ current, status }) => current !== false && status !== 'entered_in_error')
    .toSorted((a, b) => (b.submittedAt ?? '').localeCompare(a.submittedAt ?? ''));
  const isToday = ({ submittedAt }: FilledForm) => dayOf(submittedAt) === toIsoDay(now);
  return forms.map(form => {
    const own = counted.filter(({ formCode }) => formCode === form.formCode);
    const ofVisit = own.filter(entry => !encounterId || entry.encounterId === encounterId);
    const inTheWay = {
      once_per_patient: own,
      once_per_encounter: ofVisit,
      once_per_day: own.filter(isToday),
      unlimited: [],
    }[form.frequency ?? 'unlimited'][0];
    const last = inTheWay ?? ofVisit[0];
    if (!last) return form;
    const { id, submittedAt, submittedByName, isSigned } = last;
    // Yesterday's says nothing of somebody who has to be looked at each day.
    const isDue = form.frequency === 'once_per_day' && !inTheWay;
    return {
      ...form,
      state: isDue ? 'not_started' : isToday(last) ? 'done_today' : 'done',
      canAddAnother: inTheWay === undefined,
      count: own.length,
      last: { id, submittedAt, submittedByName, isSigned },
    };
  });
}
