/*
 * Reads an id and a label from items of unknown shape and matches labels with typed text; what is
 * no record counts as empty.
 */
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';

const fieldsOf = (item: unknown): Fields => (isRecord(item) ? item : {});

export function defaultId(item: unknown): string {
  const { id, _id } = fieldsOf(item);
  return asText(firstOf(id, _id));
}

export function defaultLabel(item: unknown): string {
  const { firstName, lastName, name, email } = fieldsOf(item);
  // Blank parts drop out, so a lone last name stands without a space.
  const full = [firstName, lastName].map(asText).filter(Boolean).join(' ').trim();
  return full || asText(firstOf(name, email)) || 'Unknown';
}

export const labelMatches = (label: string, query: string): boolean => holdsTyped(label, query);
