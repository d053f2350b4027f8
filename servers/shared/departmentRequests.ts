import type { Fields } from '../kit/table';

const LAPSES_AFTER = 14 * 86_400_000;

/** When a wish to use a department's workspace lapses, if nobody has answered it. */
export const lapsesAt = ({ createdAt }: Fields): string =>
  new Date(Date.parse(String(createdAt)) + LAPSES_AFTER).toISOString();

export const isLapsed = (request: Fields): boolean => lapsesAt(request) < new Date().toISOString();
