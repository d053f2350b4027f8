/*
 * Compares the typed texts of a correction with the stored reading, and derives from that one
 * comparison both what blocks the correction and what is sent. Everything builds on changedFields,
 * so the check and the sent values agree on what has changed. No state is kept: fields, reading
 * and draft are handed in with each call.
 */
import { type MeasureTexts, typedMeasure } from '#core/clinical/measureRules';
import { asNumber, type Fields } from '#core/kit/answers';
import type { Problems } from '#ui/dialogs/useDraft';
import type { IcuVitalsReading } from '../services/icuAdmissionsService';
import { checkEntry } from './entryRules';
import { classifyVitalValue, type IcuVitalField } from './icuVitals';

export interface Correction {
  texts: MeasureTexts;
  reason: string;
}

/** What would change. An emptied field does not: a measured value is corrected, never taken away. */
export const changedFields = (
  fields: readonly IcuVitalField[],
  reading: IcuVitalsReading,
  texts: MeasureTexts,
): string[] =>
  fields
    .filter(({ key }) => {
      // Both sides are compared as numbers, so "15" over a stored 15 is no change. Text that gives
      // no number drops out here; classifyVitalValue is what refuses it.
      const typed = typedMeasure(texts[key] ?? '');
      return typed !== undefined && typed !== asNumber(reading[key]);
    })
    .map(({ key }) => key);

const PRESSURES = ['systolicBP', 'diastolicBP'];

/** What does not fit each other, by its fields. Whoever corrects another value need not mend what stood there before. */
export const misfits = (
  fields: readonly IcuVitalField[],
  reading: IcuVitalsReading,
  texts: MeasureTexts,
): Record<string, string> =>
  changedFields(fields, reading, texts).some(key => PRESSURES.includes(key)) ? checkEntry(texts) : {};

export function checkCorrection(
  fields: readonly IcuVitalField[],
  reading: IcuVitalsReading,
  { texts, reason }: Correction,
): Problems<Correction> {
  // A refusal comes before the question whether anything changed, so "texts" carries one message
  // at a time: 811 for a heart rate exceeds the hard limit of 300 and asks for a correction.
  const refused =
    fields.some(field => classifyVitalValue(field, texts[field.key]) === 'error') ||
    Object.keys(misfits(fields, reading, texts)).length > 0;
  return {
    ...(refused && { texts: 'Correct the highlighted values first' }),
    ...(!refused &&
      changedFields(fields, reading, texts).length === 0 && { texts: 'Change a value to correct it' }),
    ...(reason.trim().length < 3 && { reason: 'Say why, in at least 3 characters' }),
  };
}

/**
 * Call it after checkCorrection has found nothing: an unreadable text would be left out here
 * without a word.
 */
export const correctionOf = (
  fields: readonly IcuVitalField[],
  reading: IcuVitalsReading,
  { texts, reason }: Correction,
): Fields => ({
  reason: reason.trim(),
  ...Object.fromEntries(
    changedFields(fields, reading, texts).map(key => [key, typedMeasure(texts[key] ?? '')]),
  ),
});
