import { statusOf } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { pharmacyService } from '../services/pharmacyService';
import { type AttachedScheme, type PayerScheme, quoteItemsOf, type SaleLine } from './saleRules';

/** A scheme with what its payer says of the patient; one that can't be asked is attached all the same. */
export async function checkEligibility(patientId: string, scheme: PayerScheme): Promise<AttachedScheme> {
  try {
    const { eligible, reason } = await pharmacyService.getEligibility(patientId, scheme.id);
    if (eligible !== false) return scheme;
    return { ...scheme, eligibilityWarning: asText(reason) || 'Patient not eligible' };
  } catch {
    return { ...scheme, eligibilityWarning: 'Eligibility not checked' };
  }
}

/**
 * Checkout names no payers: the server takes those of the patient's latest quote. So the screen's choice is told
 * once more right before it, or somebody's earlier one would stand on the invoice.
 */
export async function settlePayers(
  patientId: string,
  schemes: readonly AttachedScheme[],
  lines: readonly SaleLine[],
): Promise<void> {
  const schemeIds = schemes.map(({ id }) => id);
  try {
    await pharmacyService.getCoverageQuote({ patientId, schemeIds, items: quoteItemsOf(lines) });
  } catch (error) {
    // A server that knows no quote without payers has none to forget either.
    const isRefused = [400, 404, 422].includes(statusOf(error) ?? 0);
    if (schemeIds.length > 0 || !isRefused) throw error;
  }
}
