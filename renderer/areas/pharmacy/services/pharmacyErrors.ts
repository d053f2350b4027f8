/*
 * Translates a failed request into one sentence that a person at the counter can read. A code is
 * looked up in the error's body, or else on the error itself, and picks a fixed sentence; a
 * shortage also gets its figures, and an unknown code falls back to the shared message. The
 * wrappers at the end turn this into a handler for `catch` that throws again, so a caller still
 * sees a failure.
 */
import { inOtherWords } from '#core/http/ApiError';
import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { PHARMACY_CODES } from './pharmacyCodes';

/**
 * A code that has no entry here is not an error: `pharmacyErrorMessage` then hands over to
 * `apiErrorMessage`.
 */
const SENTENCES: Readonly<Record<string, string>> = {
  [PHARMACY_CODES.overDispense]: 'That would dispense more than was prescribed.',
  [PHARMACY_CODES.quantityNotAboveZero]: 'Quantity must be greater than zero.',
  [PHARMACY_CODES.notEnoughStock]: 'Not enough stock.',
  [PHARMACY_CODES.productDiffers]:
    'Strength or form differs from the prescription. A prescriber must authorise the substitution.',
  [PHARMACY_CODES.witnessNeeded]:
    'This is a controlled drug — a witness must be recorded before it can be dispensed.',
  [PHARMACY_CODES.repeatTooEarly]: 'This repeat is not due yet.',
  [PHARMACY_CODES.noRepeats]: 'No repeats remain on this prescription.',
  [PHARMACY_CODES.witnessIsUser]: 'The witness must be a different user. You cannot witness your own action.',
  INSUFFICIENT_INGREDIENT: 'There is not enough of an ingredient in stock.',
  COMPOUNDING_SELF_CHECK: 'Somebody else has to check a batch that you prepared.',
  DUPLICATE_DRUG: 'This medicine is on the list already.',
  EMPTY_BATCH: 'This batch has no claims yet.',
  ALREADY_PAID: 'This invoice is paid already.',
  AMOUNT_EXCEEDS_BALANCE: 'The amount is more than what is still to be paid.',
  INVALID_AMOUNT: 'Enter an amount above zero.',
  NOT_PAID: 'Nothing has been paid yet, so nothing can be refunded.',
  ALREADY_REFUNDED: 'This invoice has been refunded already.',
};

/**
 * Codes whose sentence may be followed by figures from the body. A code listed here needs an entry
 * in SENTENCES too, because the sentence is looked up first.
 */
const SHORTAGES: readonly string[] = [PHARMACY_CODES.notEnoughStock, 'INSUFFICIENT_INGREDIENT'];

/** What the server said beside its status: figures, names, a code. */
export function pharmacyErrorBody(error: unknown): Fields {
  if (!isRecord(error)) return {};
  // The body may hang on the error itself or on its `response`; the first wins unless it is null
  // or undefined.
  const body = error.data ?? (isRecord(error.response) ? error.response.data : undefined);
  return isRecord(body) ? body : {};
}

export const pharmacyErrorCode = (error: unknown): string =>
  asText(firstOf(pharmacyErrorBody(error).code, isRecord(error) ? error.code : undefined));

function shortageOf(error: unknown): string {
  const body = pharmacyErrorBody(error);
  const [requested, available] = [asNumber(body.requestedQuantity), asNumber(body.totalAvailable)];
  // One figure without the other would make half a sentence, so both are needed.
  if (requested === undefined || available === undefined) return '';
  // The space belongs to the unit, so that a missing unit leaves no gap before the comma.
  const unit = asText(body.unit) && ` ${asText(body.unit)}`;
  // Stock below zero is shown as 0: with 1200 requested and -3 available, the text says "Requested
  // 1,200" and "only 0".
  const shown = Math.max(0, available).toLocaleString('en');
  return ` Requested ${requested.toLocaleString('en')}${unit}, only ${shown}${unit} available.`;
}

/** `save().catch(inWords(paymentProblem))` */
export const inWords =
  (wordsFor: (error: unknown) => string) =>
  (error: unknown): never => {
    // Throwing, not returning, keeps the promise rejected; the `never` also leaves the type of the
    // awaited result as it was.
    throw inOtherWords(error, wordsFor(error));
  };

/** The sentence for whatever went wrong in the pharmacy: its own words for what it knows, else the server's. */
export function pharmacyErrorMessage(
  error: unknown,
  fallback = 'Something went wrong. Please try again.',
): string {
  const code = pharmacyErrorCode(error);
  // `hasOwn` keeps a code such as "toString" from finding what every object inherits.
  const sentence = Object.hasOwn(SENTENCES, code) ? SENTENCES[code]! : '';
  if (!sentence) return apiErrorMessage(error, fallback);
  return SHORTAGES.includes(code) ? `${sentence}${shortageOf(error)}` : sentence;
}

/** `save().catch(inPharmacyWords('The return could not be sent.'))` */
export const inPharmacyWords = (fallback = 'Something went wrong') =>
  inWords(error => pharmacyErrorMessage(error, fallback));
