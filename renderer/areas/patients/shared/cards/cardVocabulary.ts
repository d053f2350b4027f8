/*
 * Holds the wording and colour rules that the cards share, and the normal form in which a status
 * or priority is compared.
 */
import { asText } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { usualColor } from '#ui/badges/usualColors';
import { vocabulary } from '#ui/badges/vocabulary';

/**
 * These keys are in the form that keyOf returns; one with capitals or hyphens would not be found
 * through it.
 */
export const immunizationStatus = vocabulary({
  completed: ['Completed'],
  not_done: ['Not Done', 'neutral'],
  refused: ['Refused'],
  contraindicated: ['Contraindicated', 'critical'],
});

/**
 * " Entered-In-Error " becomes "entered_in_error", so spellings that differ in case, outer spaces
 * or hyphens compare as equal.
 */
export const keyOf = (status: unknown): string => asText(status).trim().toLowerCase().replaceAll('-', '_');

export const firstRaised = (text: unknown): string => capital(asText(text));

export const imagingColor = (status: unknown): string => usualColor(asText(status)) ?? 'warning';
export const labColor = (status: unknown): string => usualColor(asText(status)) ?? 'info';

/**
 * Compared with the result of keyOf, so entries must be lower case with underscores. Both
 * spellings of "cancelled" are needed, as keyOf does not unite them.
 */
const CALLED_OFF = ['cancelled', 'canceled', 'rejected', 'declined', 'revoked', 'entered_in_error'];

/** Said in place of a report; nobody should wait for one that will not come. */
export const withoutReport = (status: unknown, awaited: string): string =>
  CALLED_OFF.includes(keyOf(status)) ? 'Called off: there will be no report' : awaited;
