/*
 * Describes the table columns for a patient's visits, medicines and lab results. A column's
 * `value` gives the plain datum, and `cell`, where present, draws something richer from the same
 * row, so the two have to be kept in step. Visits and results are fixed lists, while the medicine
 * columns are built by a function because their notes need the safety data of the moment.
 */
import { isCriticalFlag, type LabResult } from '#areas/laboratory/services/labResult';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { wordedDose, wordedRhythm } from '#core/clinical/medicineFacts';
import { unparted } from '#core/display/measures';
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn, momentColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { PatientVisit } from '../../services/patientVisit';
import { keyOf } from '../cards/cardVocabulary';
import { MedicineNotes } from '../medicines/MedicineNotes';
import type { MedicineSafety } from '../medicines/useMedicineSafety';
import { isAbnormalFlag, resultFlag, resultValue } from '../results/resultTexts';

/**
 * Indexed directly by a visit's `type`, so a new type needs its word here.
 */
const TYPES = { IPD: 'Admission', OPD: 'Outpatient', ED: 'Emergency' } as const;

/**
 * The colour is looked up by `keyOf(status)`, the label is made from the status as it stands. A
 * status without a usual colour turns neutral, and a missing one becomes a dash.
 */
const statusTag = (status: unknown) =>
  status ? <Tag color={usualColor(keyOf(status)) ?? 'neutral'}>{inCapitals(status)}</Tag> : '—';

/** Two facts to a column: beside the rest of a record there is no room for seven. */
export const visitColumns: Column<PatientVisit>[] = [
  {
    ...momentColumn('date', 'Date', ({ at }: PatientVisit) => at),
    // Has to follow the spread, or the cell of `momentColumn` would replace it.
    cell: ({ at, type }) => (
      <CellLines>
        {formatDateTime(at, 'short')}
        <small>{TYPES[type]}</small>
      </CellLines>
    ),
  },
  {
    id: 'diagnosis',
    title: 'Diagnosis',
    // The reason stands in when the diagnosis is missing or empty.
    value: ({ diagnosis, reason }) => diagnosis || reason,
    whole: true,
  },
  {
    id: 'department',
    title: 'Department and doctor',
    // Only the department is the value; the doctor appears in the cell alone.
    value: visit => visit.department,
    cell: ({ department, doctorName }) => (
      <CellLines>
        {department || '—'}
        <small>{doctorName}</small>
      </CellLines>
    ),
  },
  { id: 'status', title: 'Status', value: ({ status }) => status, cell: ({ status }) => statusTag(status) },
];

/**
 * An order without a prescribing time, or with an empty one, is dated by its start.
 */
const orderedAt = (order: MedicationOrder) => order.prescribedAt || order.startDate;
const doseText = ({ dosage, dosageUnit }: MedicationOrder) => wordedDose(dosage, dosageUnit);

/** `safety` says under each name what speaks against it, and what came of the last dose. */
export const medicineColumns = (safety: MedicineSafety): Column<MedicationOrder>[] => [
  {
    id: 'name',
    title: 'Medicine',
    // The name stays unaltered as value; `unparted` is applied only for display.
    value: order => order.medicationName,
    cell: order => (
      <CellLines>
        {unparted(order.medicationName)}
        {order.instructions && <small>{order.instructions}</small>}
        <MedicineNotes orders={[order]} safety={safety} />
      </CellLines>
    ),
  },
  { id: 'dose', title: 'Dose', value: doseText },
  { id: 'frequency', title: 'Frequency', value: wordedRhythm },
  { id: 'route', title: 'Route', value: order => inCapitals(order.route) },
  dayColumn('ordered', 'Prescribed', orderedAt),
  {
    id: 'status',
    title: 'Status',
    value: order => order.status,
    cell: order => statusTag(order.status),
  },
];

/**
 * Judged by the flag alone; the measured value is not compared with the range.
 */
export const isCriticalResult = ({ flag }: LabResult): boolean => isCriticalFlag(flag);

export const resultColumns: Column<LabResult>[] = [
  { id: 'test', title: 'Test', value: result => result.testName },
  { id: 'value', title: 'Result', value: resultValue },
  {
    id: 'flag',
    title: 'Flag',
    value: result => result.flag,
    // A flag that is not abnormal leaves the cell empty, though `value` still carries it.
    cell: ({ flag }) => isAbnormalFlag(flag) && <resultFlag.Badge of={flag} />,
  },
  { id: 'range', title: 'Reference range', value: result => result.referenceRange },
  dayColumn('date', 'Date', result => result.resultedAt),
];
