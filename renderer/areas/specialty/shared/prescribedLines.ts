import { asText, type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';

/** What a pharmacy has made of a regimen: orders, later doses, and what it could not take. */
export function prescribedLines(answer: Partial<Fields>): string[] {
  const created = listOf<Fields>(answer.created).map(
    ({ medicationName, orderNumber, status }) =>
      `${asText(medicationName)} → ${asText(orderNumber)}${status === 'stock_unavailable' ? ' (out of stock at pharmacy)' : ''}`,
  );
  const later = listOf<Fields>(answer.laterDoses).map(
    ({ dose, due }) => `dose ${asText(dose)} on ${formatDay(asText(due))}`,
  );
  const failed = listOf<Fields>(answer.failed).map(
    ({ medicationName, error }) => `${asText(medicationName)} NOT sent: ${asText(error)}`,
  );
  return [
    created.length > 0 ? `Sent to pharmacy: ${created.join(', ')}` : '',
    later.length > 0 ? `Booked ${later.join(', ')}` : '',
    ...failed,
  ].filter(Boolean);
}
