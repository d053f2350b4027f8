/*
 * Puts waiting work into words: a full text that names each person, and a short label with the
 * sum. Both add up the counts of all people, and both give an empty string for an empty list.
 */
import { counted } from '#core/display/counts';
import { momentText } from '#core/kit/dates';
import type { WaitingWork } from '#core/offline/waitingWork';

const entries = (count: number) => counted(count, 'entry', 'entries');

/** Whose work waits on this computer, for whoever can call them. */
export function waitingText(people: readonly WaitingWork[]): string {
  if (people.length === 0) return '';
  const each = people.map(
    ({ name, count, since }) => `${entries(count)} of ${name || 'a colleague'} (since ${momentText(since)})`,
  );
  const total = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0);
  const refused = total(people.map(person => person.refused ?? 0));
  // With counts of 2 and 1 and 3 refused, nothing is left that a sign-in would send, so that
  // sentence drops out. With 1 refused, both sentences appear and the second says "1 of them".
  const isAll = refused === total(people.map(({ count }) => count));
  return [
    `Not sent yet, and only on this computer: ${each.join(', ')}.`,
    !isAll && 'It is sent when its author signs in here again.',
    refused > 0 &&
      `The server did not accept ${isAll ? 'it' : `${refused} of them`}: only the author can decide about that, here.`,
  ]
    .filter(Boolean)
    .join(' ');
}

export function waitingLabel(people: readonly WaitingWork[]): string {
  const [first, ...others] = people;
  if (!first) return '';
  const count = people.reduce((sum, each) => sum + each.count, 0);
  // One person is called by name, several only by their number.
  const who = others.length === 0 ? first.name || 'a colleague' : `${people.length} colleagues`;
  return `${entries(count)} of ${who} ${count === 1 ? 'waits' : 'wait'} here`;
}
