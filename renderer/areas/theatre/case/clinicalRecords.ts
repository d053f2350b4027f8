import { hasBegun } from '../services/bookingStates';

const CLINICAL_RECORD_SUBTABS = [
  { value: 'anaesthesia', label: 'Anaesthesia' },
  { value: 'counts', label: 'Surgical Counts' },
  { value: 'operativeNote', label: 'Operative Notes' },
  { value: 'postOpOrders', label: 'Post-Op Orders' },
  { value: 'implantsSpecimens', label: 'Implants & Specimens' },
  { value: 'photos', label: 'Photos' },
  { value: 'recovery', label: 'Recovery (PACU)' },
  { value: 'charge', label: 'Theatre Charge' },
] as const;
export type RecordTab = (typeof CLINICAL_RECORD_SUBTABS)[number]['value'];

/** The records that an operation has in its state, for whoever opens it. */
export function recordTabs(status: string, canManage: boolean, outcome = '') {
  if (!hasBegun(status)) return [];
  return CLINICAL_RECORD_SUBTABS.filter(({ value }) => {
    // Somebody whose operation was stopped wakes up from it, too.
    if (value === 'recovery') return status !== 'in_progress' && outcome !== 'death_on_table';
    return value !== 'charge' || (status === 'completed' && canManage);
  });
}
