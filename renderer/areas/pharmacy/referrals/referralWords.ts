/** Why this pharmacy can't fill a prescription itself. */
export const REFER_OUT_REASONS = [
  { value: 'out_of_stock', label: 'Out of stock' },
  { value: 'not_stocked', label: 'Not held by this pharmacy' },
  { value: 'strength_unavailable', label: 'Strength or form not available' },
  { value: 'recalled', label: 'Stock recalled or expired' },
  { value: 'closer_to_patient', label: 'Closer to the patient' },
  { value: 'other', label: 'Other' },
];

export const REFERRAL_URGENCY_OPTIONS = [
  { value: 'same_day', label: 'Same day' },
  { value: 'next_day', label: 'Next day' },
  { value: 'routine', label: 'Routine' },
];

export const PICKUP_PREFERENCE_OPTIONS = [
  { value: 'patient_collect', label: 'The patient collects it there' },
  { value: 'delivery', label: 'Delivered to the patient' },
  { value: 'return_here', label: 'Sent here for collection' },
];

/** The word of a choice; another code shows with blanks for its underscores. */
export const wordOf = (options: readonly { value: string; label: string }[], code: string): string =>
  options.find(each => each.value === code)?.label ?? code.replaceAll('_', ' ');
