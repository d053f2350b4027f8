/*
 * Holds the rules of the NUIC form as pure functions: filling it from the suggestion, turning it
 * into parts for the service, and deciding what may be saved. The form keeps plain strings, and
 * partsOf is the one place where they are checked and converted; nuicDecision relies on it.
 */
import type { NuicParts, NuicPreview, NuicState } from '../services/nuicService';

export interface NuicForm {
  hand: string;
  birthOrder: string;
  district: string;
  sexRecorded: string;
  /** The code on a card that the client brought. */
  typedCode: string;
  reason: string;
}

/**
 * Missing suggestions become empty strings, so the inputs have a value from the start.
 */
export const formOf = ({ suggestion = {} }: NuicState): NuicForm => ({
  hand: suggestion.hand ?? '',
  birthOrder: String(suggestion.birthOrder ?? ''),
  district: suggestion.district ?? '',
  sexRecorded: suggestion.sexRecorded ?? '',
  typedCode: '',
  reason: '',
});

const PART_LABELS: Record<string, string> = {
  hand: 'hand',
  birthOrder: 'birth order',
  district: 'district',
  sexRecorded: 'sex',
  firstName: 'first name',
  lastName: 'last name',
};

/**
 * A part without a label is shown under its own key.
 */
export const missingText = ({ missing = [] }: NuicPreview): string =>
  missing.map(part => PART_LABELS[part] ?? part).join(', ');

/** The parts once they are complete: a hand, a sex and a birth order from 1 to 99. */
export function partsOf({ hand, birthOrder, district, sexRecorded }: NuicForm): NuicParts | undefined {
  const order = Number(birthOrder);
  // The pattern is needed beside Number, which would also accept "1.5" or "1e1". "07" passes and
  // becomes 7; "0" fails as below 1.
  if (!/^\d{1,2}$/.test(birthOrder.trim()) || order < 1) return undefined;
  if ((hand !== 'R' && hand !== 'L') || !['M', 'F', 'TG'].includes(sexRecorded)) return undefined;
  return {
    hand,
    birthOrder: order,
    district: district.trim(),
    sexRecorded: sexRecorded as NuicParts['sexRecorded'],
  };
}

/**
 * "ror-ud 021id" becomes "RORUD021ID".
 */
const normalizeNuic = (code: string): string => code.toUpperCase().replace(/[\s-]/g, '');

/** What would be saved, and whether somebody has to say why. */
export function nuicDecision(form: NuicForm, preview: NuicPreview | undefined, current?: string) {
  const typed = normalizeNuic(form.typedCode);
  const computed = preview?.nuic ?? '';
  // Without a preview the computed code is empty, so any typed code counts as differing.
  const needsReason = Boolean(current) || (typed !== '' && typed !== computed);
  const code = typed || computed;
  const parts = partsOf(form);
  const hasReason = !needsReason || form.reason.trim().length >= 3;
  return { typed, code, needsReason, parts, canSave: Boolean(parts && code && hasReason) };
}
