/*
 * Defines which chips filter the dashboard's list, how a row is tested against the chosen one, and
 * which columns the exported file has. The chip's value picks the test, while its count names the
 * field of the server's counts.
 */
import { medicineText } from '#core/clinical/medicineFacts';
import { formatDateTime } from '#core/kit/dates';
import type { Column } from '#ui/table/tableRules';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';

type Row = PharmacyPrescriptionRow;

/** The chips above the list, each with the name under which servers count it. */
export const DASHBOARD_RX_FILTERS = [
  { value: 'all', label: 'All', count: 'all' },
  { value: 'cds', label: 'Needs CDS review', count: 'needsCdsReview', color: 'critical' },
  { value: 'urgent', label: 'Urgent', count: 'urgent', color: 'urgent' },
  { value: 'overdue', label: 'Overdue', count: 'overdue', color: 'critical' },
] as const;

export type RxFilter = (typeof DASHBOARD_RX_FILTERS)[number]['value'];

/**
 * "all" has no test here, and so fitsFilter lets each row through. A test that answers false stays
 * false, because ?? replaces just null and undefined.
 */
const TESTS: Partial<Record<RxFilter, (row: Row) => boolean>> = {
  cds: row => row.needsCdsReview,
  urgent: row => row.isUrgent,
  overdue: row => row.isOverdue,
};

/** Some servers send the whole list whatever is asked. */
export const fitsFilter = (row: Row, filter: RxFilter): boolean => TESTS[filter]?.(row) ?? true;

const exported = (title: string, value: (row: Row) => string): Column<Row> => ({ id: title, title, value });

/**
 * One line per prescription: its medicines share a cell, parted by "; ".
 */
export const EXPORTED: readonly Column<Row>[] = [
  exported('Rx ID', row => row.rxId),
  exported('Patient', row => row.patient),
  exported('Medication', row => row.lines.map(({ facts }) => medicineText(facts)).join('; ')),
  exported('Dosage', row => row.dosage),
  exported('Prescriber', row => row.doctor),
  exported('Department', row => row.department),
  exported('Status', row => row.status),
  exported('Received', row => formatDateTime(row.createdAtRaw)),
];
