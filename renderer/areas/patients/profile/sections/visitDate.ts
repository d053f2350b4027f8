import { asText, type Fields, firstOf } from '#core/kit/answers';

export const visitDateOf = (visit: Fields): string =>
  asText(firstOf(visit.visitDate, visit.date, visit.createdAt));
