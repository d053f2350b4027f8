/** The reasons for which the pharmacy's server refuses something, as the pages and the local server know them. */
export const PHARMACY_CODES = {
  overDispense: 'OVER_DISPENSE',
  quantityNotAboveZero: 'INVALID_QUANTITY',
  notEnoughStock: 'INSUFFICIENT_STOCK',
  productDiffers: 'STRENGTH_FORM_MISMATCH',
  witnessNeeded: 'WITNESS_REQUIRED',
  repeatTooEarly: 'REFILL_TOO_SOON',
  noRepeats: 'NO_REPEATS_REMAINING',
  alreadyCollected: 'ALREADY_COLLECTED',
  witnessIsUser: 'WITNESS_SAME_USER',
  allergy: 'ALLERGY_WARNING',
  entryFixed: 'FIELD_NOT_EDITABLE',
} as const;

/** Where an order to a supplier stands. */
export const PURCHASE_ORDER_STATUSES = {
  /** Over the facility's threshold: a senior pharmacist or an administrator has to agree first. */
  AWAITING_APPROVAL: 'awaiting_approval',
  ORDERED: 'ordered',
  PARTIALLY_RECEIVED: 'partially_received',
  RECEIVED: 'received',
  REJECTED: 'rejected',
  CANCELLED: 'cancelled',
} as const;
