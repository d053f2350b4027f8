import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';
import type { WitnessVerification } from '#ui/clinical/witness';
import type { ControlledDrug } from './registerRules';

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
});

export interface DestructionForm {
  drug: ControlledDrug | null;
  batchNumber: string;
  quantity: string | number;
  method: string;
  regulatorFormReference: string;
}

/** The two people who have signed in for this destruction. */
export interface Signatures {
  witness?: WitnessVerification;
  authoriser?: WitnessVerification;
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
