import { type AllergyState, everyAllergy, type KnownAllergy } from '#core/clinical/allergyState';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { asNumber, asText } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { cdsAlertTier } from '../prescriptions/cdsAlertTier';
import { allergyWarnings, type CheckedMedicine } from '../services/medicineChecks';
import { PHARMACY_CODES } from '../services/pharmacyCodes';
import { pharmacyErrorBody, pharmacyErrorCode, pharmacyErrorMessage } from '../services/pharmacyErrors';
import {
  orderIdsOf,
  outstandingOf,
  type PharmacyPrescriptionRow,
  type PrescriptionLine,
} from '../services/prescriptionRows';
import { isRecalled, type RecalledStockKeys } from '../services/recalledStock';

type Row = PharmacyPrescriptionRow;

/** What was typed for an order; an order without an entry gets all that is still to be handed out. */
export type TypedQuantities = Readonly<Record<string, string | number>>;

const plain = (status: string) => status.toLowerCase().replaceAll('_', '-');
const GONE = [
  'dispensed',
  'completed',
  'collected',
  'ready-for-collection',
  'cancelled',
  'returned',
  'rejected',
];

export const isQueued = ({ status }: Row): boolean => !GONE.includes(plain(status));
export const isHeld = ({ status }: Row): boolean => ['on-hold', 'held'].includes(plain(status));

/** Once the first of its medicines has gone, what is left of a prescription goes by the next one's id. */
export const isLeftOf = (former: Row, row: Row): boolean =>
  row.id === former.id || orderIdsOf(row).some(id => orderIdsOf(former).includes(id));

/** The queue with a row of it in its former place and as it was, whatever has become of it. */
export const withFormer = (rows: readonly Row[], { row, at }: { row: Row; at: number }): Row[] =>
  rows.filter(each => !isLeftOf(row, each)).toSpliced(at, 0, row);

/** It stands in the queue for information only. */
export const closedWord = ({ status }: Row): string =>
  ({ discontinued: 'Discontinued', 'referred-out': 'Referred Out' })[plain(status)] ?? '';

/** Empty where it is not urgent. */
export const urgentWord = ({ isUrgent, urgency }: Row): string =>
  isUrgent ? (urgency.toLowerCase() === 'stat' ? 'STAT' : 'Urgent') : '';

export const needsAcknowledging = (row: Row): boolean => row.hasOverride && !row.isOverrideAcknowledged;

const graveWarnings = (medicine: CheckedMedicine, allergies: AllergyState): string[] =>
  allergyWarnings(medicine, allergies)
    .filter(({ severity }) => severity === 'critical')
    .map(({ message = '' }) => message);

/** What the allergies on this screen say against a medicine, whatever its server has found. */
export function ownAllergyWarnings(line: PrescriptionLine, allergies: AllergyState): string[] {
  const { name, brand, route } = line.facts;
  return graveWarnings({ drug: line.name === 'N/A' ? name : line.name, brand, route }, allergies);
}

const headOf = (text: string) => text.split('.')[0]!.toLowerCase();
/** Server and screen may name the medicine differently and still speak of one allergy. */
export const notTold = (own: readonly string[], told: readonly string[]): string[] =>
  own.filter(text => !told.some(other => headOf(other) === headOf(text)));

const DAY_MS = 86_400_000;
/** An entry that names its day alone may have been written at the end of it. */
const latestTimeOf = (at = '') => Date.parse(at) + (/^\d{4}-\d\d-\d\d$/.test(at) ? DAY_MS : 0);

/** Whoever took note of an override has said nothing of the allergies that were recorded after it. */
function recordedSince(allergies: AllergyState, at: string): AllergyState {
  const every = everyAllergy(allergies);
  if (every.kind !== 'named') return every;
  const isNew = ({ recordedAt }: KnownAllergy) => latestTimeOf(recordedAt) > Date.parse(at);
  return { ...every, allergies: every.allergies.filter(isNew) };
}

/** What speaks against a medicine that lies ready, and was not known as it was prepared. */
export const allergicSince = (drug: string, preparedAt: string, allergies: AllergyState): string[] =>
  graveWarnings({ drug }, recordedSince(allergies, preparedAt));

/**
 * What speaks against handing something out, and of which nobody has taken note here: an allergy or another medicine
 * may have come after the approval.
 */
export function openConcerns(
  row: Row,
  allergies: AllergyState = { kind: 'loading' },
  lines: readonly PrescriptionLine[] = row.lines,
): string[] {
  const { detectedIssues, hasAllergyWarning, isAllergyAcknowledged, isInteractionAcknowledged } = row;
  const told = detectedIssues
    .filter(({ isAllergy, tier }) =>
      isAllergy ? !isAllergyAcknowledged : cdsAlertTier(tier).block && !isInteractionAcknowledged,
    )
    .map(issue => issue.detail || cdsAlertTier(issue.tier).label);
  // Which medicine an override was written for, some servers say of the whole prescription alone.
  const isNamed = row.lines.some(line => line.overridden.allergy);
  const isAccepted = (line: PrescriptionLine) =>
    isAllergyAcknowledged && (line.overridden.allergy || !isNamed);
  const own = lines.flatMap(line => {
    const since = line.acknowledgedAt || row.createdAtRaw;
    return ownAllergyWarnings(line, isAccepted(line) ? recordedSince(allergies, since) : allergies);
  });
  const found = [
    ...told,
    ...notTold(own, told),
    allergies.kind === 'failed' && 'The allergies could not be loaded: ask the patient.',
  ].filter(text => text !== false);
  const isUnnamed = hasAllergyWarning && !isAllergyAcknowledged && !found.some(text => /allerg/i.test(text));
  return [...new Set(isUnnamed ? ['The patient is allergic to something in it.', ...found] : found)];
}

/** Two people hand out a controlled drug: who signed as the witness can't be the one who does it. */
export const isWitnessed = (
  { witness }: PrescriptionLine,
  quantity: number | undefined,
  userId: string,
): boolean =>
  witness !== undefined && witness.quantity === quantity && (!witness.id || witness.id !== userId);

export const holdsRecalled = (row: Row, keys: RecalledStockKeys): boolean =>
  row.lines.some(line => isRecalled(keys, line.drugCode, line.batchNumber));

export const fitsSearch = (row: Row, search: string): boolean =>
  holdsTyped(`${row.patient} ${row.rxId}`, search);

export function quantityOf(line: PrescriptionLine, typed: TypedQuantities): number | undefined {
  const given = typed[line.orderId];
  return given === undefined ? outstandingOf(line) : asNumber(given);
}

/**
 * Once a line was handed out, what was typed for it is done with. What stays owing is handed out only when somebody
 * asks for it: its amount starts empty.
 */
export function typedAfter(
  typed: TypedQuantities,
  line: PrescriptionLine,
  quantity: number,
): TypedQuantities {
  const { [line.orderId]: _, ...others } = typed;
  return quantity < (outstandingOf(line) ?? 0) ? { ...others, [line.orderId]: '' } : others;
}

/** A part of it was handed out, and nobody has said how much more: the rest waits. */
export const isLeftOwing = (line: PrescriptionLine, typed: TypedQuantities): boolean =>
  line.dispensed > 0 && typed[line.orderId] === '';

/** The lines that nobody could hand out like this: without a quantity above zero. */
export const missingQuantities = (
  lines: readonly PrescriptionLine[],
  typed: TypedQuantities,
): PrescriptionLine[] => lines.filter(line => !((quantityOf(line, typed) ?? 0) > 0));

export interface ShortLine {
  line: PrescriptionLine;
  prescribed: number;
  toDispense: number;
  owing: number;
}

/** What stays owing, of what is still outstanding: earlier part fills count. */
export const shortLines = (lines: readonly PrescriptionLine[], typed: TypedQuantities): ShortLine[] =>
  lines.flatMap(line => {
    const [outstanding, toDispense] = [outstandingOf(line) ?? 0, quantityOf(line, typed) ?? 0];
    const owing = outstanding - toDispense;
    return outstanding > 0 && owing > 0 ? [{ line, prescribed: outstanding, toDispense, owing }] : [];
  });

/** On the bench each medicine has its box; the list asks for several in a dialog. */
export function missingText(row: Row, missing: readonly PrescriptionLine[], isList: boolean): string {
  if (row.lines.length === 1)
    return `Enter the quantity to dispense for "${row.medications}" before dispensing.`;
  const names = missing.map(line => line.name).join(', ');
  return `Enter a quantity for: ${names}${isList ? ' — use "Edit Quantities" on this row' : ''}.`;
}

/** Whether it may have been dispensed all the same: no answer, a broken server, or one still at work on it. */
export function isUndecided(error: unknown): boolean {
  const status = statusOf(error) ?? 0;
  return isOfflineError(error) || status >= 500 || (status === 409 && !pharmacyErrorBody(error).message);
}

/** Why something was not handed out, in the words for the person at the counter. */
export function dispenseProblem(error: unknown, name: string, quantity: number): string {
  const body = pharmacyErrorBody(error);
  const figure = (value: unknown) => asText(value) || '—';
  const available = asNumber(body.totalAvailable);
  if (isUndecided(error))
    return `The server did not say whether "${name}" was dispensed. If it is still in the queue, dispense it again: it is not taken from the shelf twice.`;
  switch (pharmacyErrorCode(error)) {
    case PHARMACY_CODES.overDispense:
      return `That would dispense more than was prescribed for "${name}". Check the quantity — earlier partial dispenses count toward the total.`;
    case PHARMACY_CODES.quantityNotAboveZero:
      return 'Quantity must be greater than zero.';
    case PHARMACY_CODES.notEnoughStock:
      return available === undefined
        ? `Not enough stock across all batches to dispense "${name}".`
        : `Not enough stock: ${available} available across all batches, ${asNumber(body.requestedQuantity) ?? quantity} requested.`;
    case PHARMACY_CODES.productDiffers:
      return `Strength or form differs from the prescription (prescribed ${figure(body.prescribed)}, available ${figure(body.available)}). A prescriber must authorise the substitution.`;
    case PHARMACY_CODES.repeatTooEarly: {
      const due = formatDay(asText(body.dueAt), 'short', '');
      return due ? `This repeat is not due until ${due}.` : 'This repeat is not due yet.';
    }
    default:
      return pharmacyErrorMessage(error, 'Failed to dispense medication. Please try again.');
  }
}

/** Whether what was typed is to blame: its field is then marked. */
export const isQuantityProblem = (error: unknown): boolean =>
  [PHARMACY_CODES.overDispense, PHARMACY_CODES.quantityNotAboveZero].some(
    code => code === pharmacyErrorCode(error),
  );
