import { localCache } from '#core/cache/localCache';
import { asText } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getFacilityId } from '#core/session/sessionStore';

/** What an invoice is called until its server has numbered it: one more than the highest that this device has seen. */
export function localInvoiceNumber(): string {
  const known = localCache
    .getCollection('invoices')
    .map(({ invoiceNumber }) => Number(/\d{4,}$/.exec(asText(invoiceNumber))?.[0] ?? 0));
  const facility = (getFacilityId() ?? '').slice(0, 8).toUpperCase() || 'FAC';
  const next = known.reduce((most, each) => Math.max(most, each), 0) + 1;
  return `INV-${facility}-${today().slice(0, 4)}-${String(next).padStart(6, '0')}`;
}
