import { vocabulary } from '#ui/badges/vocabulary';
import { FORM_REQUIREMENTS, FORM_TOUCHPOINTS } from './services/formPlaces';

/** How an entry stands. */
export const entryStatus = vocabulary({
  signed: ['Signed', 'good'],
  unsigned: ['Not signed', 'warning'],
  corrected: ['Corrected', 'neutral'],
  entered_in_error: ['Entered in error', 'neutral'],
});

interface EntryLike {
  status?: string;
  current?: boolean;
  isSigned?: boolean;
}

/** The code of `entryStatus` for an entry. */
export function entryState({ status, current, isSigned }: EntryLike): string {
  if (status === 'entered_in_error') return status;
  if (current === false) return 'corrected';
  return isSigned ? 'signed' : 'unsigned';
}

export const touchpointLabel = (code: unknown): string =>
  typeof code === 'string' && Object.hasOwn(FORM_TOUCHPOINTS, code)
    ? FORM_TOUCHPOINTS[code]!
    : String(code ?? '');

export const requirementLabel = (code: unknown): string =>
  FORM_REQUIREMENTS.requirement[code as keyof typeof FORM_REQUIREMENTS.requirement] ?? 'Optional';
