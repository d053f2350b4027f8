import type {
  AvailabilityQuery,
  PrescribingAvailability,
  PrescribingWarning,
  SimilarMedicine,
  StockPlace,
} from '#areas/pharmacy/services/medicationOrdersService';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import { asNumber } from '#core/kit/answers';
import { unitsFor } from '../doseWarnings';
import type { PrescriptionDraft } from '../prescriptionDraft';

const REASONS = new Map([
  ['same_medicine', 'Same medicine'],
  ['other_strength', 'Other strength'],
  ['same_class', 'Same class'],
]);

export const alternativeReason = (reason: string | undefined): string => REASONS.get(reason ?? '') ?? '';

export function availabilityQueryFor({
  drug,
  medicineId,
}: Pick<PrescriptionDraft, 'drug' | 'medicineId'>): AvailabilityQuery | null {
  if (!drug.trim()) return null;
  if (medicineId) return { medicineId };
  const { name, strength } = splitDrugStrength(drug);
  return { medicationName: name, ...(strength && { strength }) };
}

export interface StockLine {
  tone: 'good' | 'warning' | 'critical' | 'neutral';
  text: string;
}

/** What the linked pharmacy has, in one sentence. */
export function stockStatusLine(result: PrescribingAvailability | null | undefined): StockLine | null {
  const { name, availableStrength, quantityOnHand } = result?.pharmacy ?? {};
  const at = name ? ` at ${name}` : '';
  const quantity = asNumber(quantityOnHand) ?? 0;
  switch (result?.status) {
    case 'in_stock':
      return { tone: 'good', text: `In stock · ${quantity}${at}` };
    case 'low_stock':
      return { tone: 'warning', text: `Low stock · only ${quantity} left${at}` };
    case 'out_of_stock':
      return { tone: 'critical', text: `Out of stock${at}` };
    case 'not_stocked':
      return { tone: 'critical', text: `Not stocked${at}` };
    case 'other_strength':
      return {
        tone: 'warning',
        text: availableStrength
          ? `Only ${availableStrength} in stock${at}`
          : `This strength is not in stock${at}`,
      };
    case 'other_form':
      return { tone: 'warning', text: `This form is not in stock${at}` };
    case 'unknown':
      return { tone: 'neutral', text: 'No pharmacy is linked to this facility to check stock' };
    default:
      return null;
  }
}

export const needsAlternatives = (result: PrescribingAvailability | null | undefined): boolean =>
  Boolean(result) && result?.status !== 'in_stock';

/** One that stops the medicine; a related one is only asked about. */
export const isAllergy = ({ kind, severity }: PrescribingWarning): boolean =>
  kind === 'allergy' && severity !== 'warning';

/** "2 held back: Penicillin allergy" */
export function heldBackText(heldBack: readonly { warnings: readonly PrescribingWarning[] }[]): string {
  const reasons = heldBack.flatMap(({ warnings }) =>
    warnings.filter(isAllergy).map(({ message = 'Allergy' }) => message.split(/\.(?:\s|$)/)[0]),
  );
  return `${heldBack.length} held back: ${[...new Set(reasons)].join(', ')}`;
}

/** Another medicine in the place of the one that is not there. Its dose is chosen anew. */
export function alternativeToDraft({
  drugName = '',
  strength = '',
  stockId,
}: SimilarMedicine): Pick<PrescriptionDraft, 'drug' | 'medicineId' | 'doseUnit'> {
  const drug = strength ? `${drugName} (${strength})` : drugName;
  return { drug, medicineId: stockId ?? null, doseUnit: unitsFor({ drug })[0] ?? '' };
}

export const stockPlaceName = ({ name = '', partOf }: StockPlace): string =>
  partOf ? `${name} (${partOf})` : name;

export const stockPlaceDetail = ({ quantityOnHand, address, phone }: StockPlace): string =>
  [`${asNumber(quantityOnHand) ?? 0} in stock`, address, phone].filter(Boolean).join(' · ');
