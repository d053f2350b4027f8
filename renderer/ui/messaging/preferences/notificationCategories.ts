/*
 * Lists the notification categories and channels that people can choose from, and completes a
 * server matrix to match them. The two lists give the rows and columns of the table, in their
 * order. `rowsOf` walks the same categories, so a category added to the list also gets a row in
 * the data.
 */
import type {
  NotificationChannel,
  NotificationMatrix,
  NotificationRow,
} from '../../settings/notificationMatrix';

interface NotificationCategory {
  /**
   * The property name under which the category is read from the matrix and saved to it; renaming
   * one loses sight of its stored row.
   */
  key: string;
  label: string;
  description: string;
  /** Only whether an e-mail comes too is the person's choice. */
  alwaysOn?: true;
}

export const NOTIFICATION_CATEGORIES: NotificationCategory[] = [
  {
    key: 'criticalResults',
    label: 'Critical results',
    description: 'Panic values, critical imaging findings. Escalates if unacknowledged.',
    alwaysOn: true,
  },
  {
    key: 'abnormalResults',
    label: 'Abnormal results',
    description: 'Outside reference range but not critical.',
  },
  {
    key: 'medicationSafety',
    label: 'Medication safety',
    description: 'Allergy conflicts, interactions, dosing warnings on your orders.',
  },
  {
    key: 'admissionsTransfers',
    label: 'Admissions & transfers',
    description: 'A patient under your care moves ward or is admitted.',
  },
  {
    key: 'appointmentChanges',
    label: 'Appointment changes',
    description: 'Cancellations, reschedules, and no-shows on your list.',
  },
  {
    key: 'dischargeSummaries',
    label: 'Discharge summaries due',
    description: 'Summaries you owe, and reminders as the deadline approaches.',
  },
  {
    key: 'administrative',
    label: 'Administrative',
    description: 'Rota changes, policy updates, mandatory training.',
  },
];

export const CHANNELS: { key: NotificationChannel; label: string }[] = [
  { key: 'inApp', label: 'In-app' },
  { key: 'push', label: 'Push' },
  { key: 'sms', label: 'SMS' },
  { key: 'email', label: 'Email' },
];

/**
 * By category key. Read-only, so an edit has to build a new row.
 */
export type Rows = Readonly<Record<string, NotificationRow>>;

/**
 * Spread first in `rowsOf`, so a channel that a row does not name ends as false.
 */
const OFF: NotificationRow = { inApp: false, push: false, sms: false, email: false };

/** Every category with all its channels; what the server leaves out is as in `otherwise`, else off. */
export function rowsOf({ categories = {} }: NotificationMatrix, otherwise: Rows = {}): Rows {
  // The fallback is taken by whole rows: if the answer has a row for a category, `otherwise` is
  // not asked for its missing channels. With no row in either, spreading undefined adds nothing
  // and `OFF` remains. Categories outside the list are dropped.
  return Object.fromEntries(
    NOTIFICATION_CATEGORIES.map(({ key }) => [key, { ...OFF, ...(categories[key] ?? otherwise[key]) }]),
  );
}
