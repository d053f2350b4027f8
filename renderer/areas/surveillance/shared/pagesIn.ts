import { asNumber, inside } from '#core/kit/answers';

/** How many pages a list of the server has; one where it says nothing. */
export const pagesIn = (answer: unknown): number =>
  asNumber(inside(answer).totalPages) ?? asNumber(inside(inside(answer).data).totalPages) ?? 1;
