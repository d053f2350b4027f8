import { asText } from '#core/kit/answers';
import { entryTime } from '../services/answerText';
import { type AvailableForm, type AvailableForms, FORM_ENTRY_STATES } from '../services/formPlaces';
import { requirementLabel } from '../vocabulary';

export const isDone = ({ state }: AvailableForm): boolean =>
  FORM_ENTRY_STATES[asText(state)]?.isDone ?? false;

const URGENCY = ['optional', 'recommended', 'required'];

/** How much a form asks for somebody's hand: one that they may fill, is still open, and is most wanted. */
const weight = (form: AvailableForm): number =>
  (form.readOnly ? 0 : 10) + (isDone(form) ? 0 : 5) + URGENCY.indexOf(form.requirement ?? 'optional');

/** What several places offer, each form once: as the place offers it that asks for it most. */
export function mergeOffers(offers: readonly AvailableForms[]): AvailableForms {
  const forms = new Map<string, AvailableForm>();
  for (const { touchpoint, forms: offered } of offers)
    for (const form of offered) {
      const known = forms.get(form.formCode);
      if (!known || weight(form) > weight(known)) forms.set(form.formCode, { ...form, touchpoint });
    }
  const missing = new Map(
    offers.flatMap(offer => offer.requiredMissing).map(form => [form.formCode, form] as const),
  );
  return { ...offers[0], forms: [...forms.values()], requiredMissing: [...missing.values()] };
}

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
  const at = entryTime(last?.submittedAt);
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
