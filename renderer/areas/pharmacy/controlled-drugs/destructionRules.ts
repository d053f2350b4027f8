import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import type { WitnessVerification } from '#ui/clinical/witness';
import { amountText, type ControlledDrug, drugLabel } from './registerRules';

/** How a controlled drug is made unusable. */
export const DENATURING_METHODS = vocabulary({
  kit: ['Denaturing kit'],
  encapsulation: ['Encapsulation'],
  incineration: ['Incineration'],
  chemical: ['Chemical neutralisation'],
  other: ['Other'],
});

export interface Destruction {
  id: string;
  drug: string;
  quantity?: number;
  method: string;
  destroyedAt: string;
  witness: string;
  authoriser: string;
  batchNumber: string;
  regulatorFormReference: string;
}

const personOf = (value: unknown) => (isRecord(value) ? asText(firstOf(value.fullName, value.email)) : '');

export const destructionOf = (row: Fields): Destruction => ({
  id: idOf(row),
  drug:
    asText(firstOf(row.medicineName, isRecord(row.medicine) ? row.medicine.name : undefined)) ||
    'Unknown drug',
  quantity: asNumber(row.quantity),
  method: asText(row.denaturingMethod),
  destroyedAt: asText(firstOf(row.destroyedAt, row.createdAt)),
  witness: personOf(row.witness),
  authoriser: personOf(row.authoriser),
  batchNumber: asText(row.batchNumber),
  regulatorFormReference: asText(row.regulatorFormReference),
});

export interface DestructionForm {
  drug: ControlledDrug | null;
  batchNumber: string;
  quantity: string | number;
  method: string;
  regulatorFormReference: string;
}

/** "3 vials of Morphine 10 mg", as far as it is entered. */
export function destroyedText({ drug, quantity }: Pick<DestructionForm, 'drug' | 'quantity'>): string {
  const count = asNumber(quantity);
  if (!drug) return '';
  return [count && `${amountText(count, drug.unit)} of`, drugLabel(drug)].filter(Boolean).join(' ');
}

/** Somebody who has signed in, and what they were shown then. */
interface Signature extends WitnessVerification {
  shown?: string;
}

/** The two people who have signed in for this destruction. */
export interface Signatures {
  witness?: Signature;
  authoriser?: Signature;
}

/** Who signed for three vials has not signed for thirty. */
export function signaturesFor(form: DestructionForm, { witness, authoriser }: Signatures): Signatures {
  const what = destroyedText(form);
  const holding = (person?: Signature) => (person?.shown && person.shown !== what ? undefined : person);
  return { witness: holding(witness), authoriser: holding(authoriser) };
}

/** The first thing that is missing, in the order in which it is asked for. */
export function destructionProblem(
  { drug, quantity, method }: DestructionForm,
  { witness, authoriser }: Signatures,
): string {
  if (!drug) return 'Choose a controlled drug from the list';
  if (!((asNumber(quantity) ?? 0) > 0)) return 'Quantity destroyed must be greater than zero';
  if (!method) return 'Denaturing method is required';
  if (!witness) return 'Witness authentication is required before submitting';
  if (!authoriser?.witnessUserId) return 'Authorising officer authentication is required before submitting';
  if (authoriser.witnessUserId === witness.witnessUserId || authoriser.email === witness.email)
    return 'The authorising officer must be a different person from the witness';
  return '';
}
