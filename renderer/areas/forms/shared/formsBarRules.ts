import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { type AvailableForm, FORM_ENTRY_STATES } from '../services/formPlaces';
import { requirementLabel } from '../vocabulary';

export const isDone = ({ state }: AvailableForm): boolean =>
  FORM_ENTRY_STATES[asText(state)]?.isDone ?? false;

/** Required and recommended forms, and those that were begun, stand in sight; the others wait behind a button. */
export function barForms(forms: readonly AvailableForm[]) {
  const offered = forms.filter(({ readOnly, last }) => !readOnly || last);
  const isQuiet = (form: AvailableForm) => !isDone(form) && (form.requirement ?? 'optional') === 'optional';
  return { chips: offered.filter(form => !isQuiet(form)), others: offered.filter(isQuiet) };
}

/** "✓ signed", "Required", "Not done". */
export function stateText(form: AvailableForm): string {
  const { last, requirement, readOnly } = form;
  const done = last?.isSigned ? '✓ signed' : '✓';
  // Without a connection nobody here knows whether a colleague has filled it.
  const notDone = form.state === 'unknown' ? 'Not known' : 'Not done';
  const open = requirement === 'required' ? 'Required' : notDone;
  return [isDone(form) ? done : open, readOnly && 'view'].filter(Boolean).join(' ');
}

export function formHint(form: AvailableForm): string {
  const { last, readOnly, canAddAnother, state, requirement } = form;
  const at = last?.submittedAt ? formatDateTime(last.submittedAt, 'short') : '';
  if (readOnly)
    return `View only: you can see this tab but not fill its forms${last ? ` — last entry ${at}` : ''}`;
  if (!isDone(form)) return `${requirementLabel(requirement)} — click to fill`;
  const label = FORM_ENTRY_STATES[asText(state)]?.label ?? '';
  const by = last ? ` — ${[last.submittedByName, at].filter(Boolean).join(', ')}` : '';
  return `${label}${by}${canAddAnother ? ' · click to add another' : ''}`;
}

/** The entry that a click opens; none where a new one is filled. */
export const entryToOpen = ({ last, readOnly, canAddAnother }: AvailableForm): string | undefined =>
  last && (readOnly || canAddAnother === false) ? last.id : undefined;
