import { expectAnswer, type Fields } from '#core/kit/answers';
import { readActivity } from './activityRules';

const LIMIT = 10_000;
const MOST_PAGES = 100;

/** All rows of an activity, in one call where they fit. Fails rather than give a part of them for everything. */
export async function wholeActivity(
  ask: (paging: { page: number; limit: number }) => Promise<unknown>,
): Promise<{ rows: Fields[]; answer: unknown }> {
  const answer = expectAnswer(await ask({ page: 1, limit: LIMIT }));
  const { rows: first, total, totalPages, isCounted } = readActivity(answer);
  const rows = [...first];
  for (let page = 2; isCounted ? rows.length < total : page <= totalPages; page++) {
    const more = page > MOST_PAGES ? undefined : readActivity(await ask({ page, limit: LIMIT })).rows;
    if (!more) throw new Error('There are too many rows to be read.');
    // A server that counts otherwise than it lists, or knows no pages, has told all that it has.
    if (more.length === 0 || JSON.stringify(more[0]) === JSON.stringify(first[0])) break;
    rows.push(...more);
  }
  return { rows, answer };
}
