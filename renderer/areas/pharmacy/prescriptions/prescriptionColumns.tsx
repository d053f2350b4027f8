/*
 * Builds the columns that lists of prescriptions are put together from, and the text for the first
 * medicine that the medication column starts with. A column pairs a plain `value` with, where the
 * look needs more, a `cell` drawn from the same row. The wording of doses and waiting times comes
 * from `prescriptionWords`; the cells only arrange it. Ages are worked out against the clock while
 * a cell is drawn, so they move on only when it is drawn again.
 */
import { unparted } from '#core/display/measures';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PatientCell } from '#ui/people/PatientCell';
import { twoLines } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { urgentWord } from '../dispensing/queueRules';
import { countText } from '../services/countedUnits';
import { outstandingOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { pharmacyOrderStatusBadge } from '../vocabulary';
import { CdsBadge } from './CdsBadge';
import {
  agoText,
  dosageText,
  durationText,
  othersText,
  turnaroundHint,
  waitedMinutes,
} from './prescriptionWords';

type Columns = Record<string, Column<PharmacyPrescriptionRow>>;

/** "Furosemide 40 mg · 28 tablets" */
export function firstMedicineText({ lines: [first], medications }: PharmacyPrescriptionRow): string {
  // Of what was handed out in full, that amount.
  const count = first && (outstandingOf(first) || first.prescribed);
  // Nothing outstanding is 0 and falls through to the prescribed amount. Where that is undefined
  // too, the name stands without a count, but a count of 0 would still be told.
  return first && count !== undefined ? `${medications} · ${countText(count, first.unit)}` : medications;
}

/** A medicine with what is given of it; the others of the same prescription below. */
function Medicines({ of: row }: { of: PharmacyPrescriptionRow }) {
  const dosage = dosageText(row);
  // Empty for a single medicine, which also hides the "more" line below. With three lines that
  // says "+ 2 more", while its tooltip names all three.
  const others = othersText(row);
  return (
    <span className="ui-whole">
      {row.isUrgent && (
        <>
          <Tag color={usualColor(urgentWord(row))}>{urgentWord(row)}</Tag>{' '}
        </>
      )}
      {unparted(firstMedicineText(row))}
      {dosage && <small className="rx-more">{unparted(dosage)}</small>}
      {others && (
        <small className="rx-more" title={row.lines.map(line => line.name).join('\n')}>
          + {row.lines.length - 1} more from the same prescription: {unparted(others)}
        </small>
      )}
    </span>
  );
}

/** "was due 17:24"; the hour of a day long past would lie under the row's buttons. */
const dueText = ({ slaDueAt }: PharmacyPrescriptionRow) =>
  slaDueAt ? `was due ${momentText(slaDueAt).replace(/, .*/, '')}` : 'overdue';

/** How long it has waited, and that this is too long: an edge at the row alone would say nothing. */
const Wait = ({ of: row, children }: { of: PharmacyPrescriptionRow; children: string }) => (
  <span title={turnaroundHint(row)} data-late={row.isOverdue || undefined} className="rx-wait">
    {children}
    {/* "67 min overdue" would be read as one. */}
    {row.isOverdue && <small>{dueText(row)}</small>}
  </span>
);

/** The columns of every list of prescriptions; a screen takes those that its work needs. */
export const prescriptionColumns = {
  rx: { id: 'rx', title: 'Rx ID', value: row => row.rxId, width: 92 },
  patient: {
    id: 'patient',
    title: 'Patient',
    value: row => row.patient,
    cell: row => (
      <PatientCell
        patient={row.person}
        mark={
          <>
            {row.isRefill && <Tag>Refill</Tag>}
            <SyncPendingBadge item={row} showText={false} />
          </>
        }
      />
    ),
  },
  medicines: {
    id: 'medicines',
    title: 'Medication',
    value: row => row.medications,
    cell: row => <Medicines of={row} />,
  },
  prescriber: {
    id: 'prescriber',
    title: 'Prescriber',
    // The specialty goes before the department, as in the cell. Empty parts are dropped, so no dot
    // is left dangling.
    value: row => [row.doctor, row.specialty || row.department].filter(Boolean).join(' · '),
    cell: twoLines(
      row => row.doctor,
      row => row.specialty || row.department,
    ),
  },
  cds: {
    id: 'cds',
    title: 'CDS',
    value: row => row.cdsSeverity,
    cell: row => <CdsBadge of={row} what="prescription" />,
  },
  status: {
    id: 'status',
    title: 'Status',
    // The label that is read in the cell, not the status code behind it.
    value: row => pharmacyOrderStatusBadge(row.status).label,
    cell: ({ status, returnReason }) => {
      const { label, color } = pharmacyOrderStatusBadge(status);
      return (
        <span className="ui-whole">
          <Tag color={color} dot>
            {label}
          </Tag>
          {returnReason && <small className="rx-more">{returnReason}</small>}
        </span>
      );
    },
  },
  received: {
    id: 'received',
    title: 'Received',
    // The raw moment, as the words are too coarse to tell rows apart: 61 and 119 minutes are both
    // "1 hr ago".
    value: row => row.createdAtRaw,
    // `||` and not `??`: a time that can't be read gives an empty text, which would leave the cell
    // blank.
    cell: row => agoText(row.createdAtRaw) || '—',
  },
  waitsSince: {
    id: 'received',
    title: 'Received',
    value: row => row.createdAtRaw,
    // The same age as in `received`, with the tooltip and the due time added. Both carry the id
    // "received", so by id the two can't be told apart.
    cell: row => <Wait of={row}>{agoText(row.createdAtRaw) || '—'}</Wait>,
  },
  turnaround: {
    id: 'turnaround',
    title: 'Turnaround',
    // Minutes as a number, not rounded; undefined where neither the server's count nor the time of
    // sending gives one.
    value: row => waitedMinutes(row),
    align: 'left',
    // Undefined minutes become an empty text and then the dash; 95 minutes read "1 h 35 m".
    cell: row => <Wait of={row}>{durationText(waitedMinutes(row)) || '—'}</Wait>,
  },
} satisfies Columns as Columns &
  Record<
    | 'rx'
    | 'patient'
    | 'medicines'
    | 'prescriber'
    | 'cds'
    | 'status'
    | 'received'
    | 'waitsSince'
    | 'turnaround',
    Column<PharmacyPrescriptionRow>
  >;
