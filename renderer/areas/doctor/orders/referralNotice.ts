import type { ReferredOrder } from '#areas/pharmacy/services/pharmacyService';
import { asNumber } from '#core/kit/answers';

/** What the doctor has to hear after sending a prescription elsewhere; nothing when the pharmacy has enough. */
export function referralNotice(
  { _isLocal, medicationName, stockAvailability: stock }: ReferredOrder,
  pharmacy: string,
): string {
  if (_isLocal)
    return "No connection — this referral was queued and will sync (with a stock check) when you're back online.";
  const medicine = medicationName || 'This medication';
  const place = stock?.pharmacyName || pharmacy || 'the selected pharmacy';
  if (stock?.available === false)
    return `${medicine} is not available at ${place}. The pharmacy has been notified.`;
  if (stock?.isLowStock)
    return `${medicine} is low stock at ${place} (${asNumber(stock.quantityOnHand) ?? 0} remaining). The pharmacy has been notified.`;
  return '';
}
