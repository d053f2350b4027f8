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

/** What becomes of a visit that is voided. Its medicines may be somebody else's, and the pharmacy goes on with them. */
export const voidedText = (place: string, isPrescribed: boolean): string =>
  `It stays in the ${place}, marked as void, with the reason, and counts no more.${
    isPrescribed ? ' The medicines stay ordered at the pharmacy: stop them in the patient record.' : ''
  }`;
