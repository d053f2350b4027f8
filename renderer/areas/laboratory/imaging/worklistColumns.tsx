import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PatientCell } from '#ui/people/PatientCell';
import type { Column } from '#ui/table/tableRules';
import { IMAGING_REQUEST_STATUSES, RADIOLOGY_MODALITIES } from '../shared/imaging/imagingWords';
import { LAB_PRIORITIES } from '../shared/requests/turnaround';
import { isReferred, stageOf, type WorklistRow } from './worklistRules';
import '../shared/requests/requests.css';

export const patientColumn: Column<WorklistRow> = {
  id: 'patient',
  title: 'Patient',
  value: row => row.patientName,
  cell: row => (
    <PatientCell patient={row.patient} mark={isReferred(row) && <Tag color="cyan">Referred</Tag>} />
  ),
};
export const modalityColumn: Column<WorklistRow> = {
  id: 'modality',
  title: 'Modality',
  value: row => RADIOLOGY_MODALITIES.label(row.modality),
  cell: row => <RADIOLOGY_MODALITIES.Badge of={row.modality} dot />,
};
export const priorityColumn: Column<WorklistRow> = {
  id: 'priority',
  title: 'Priority',
  value: row => LAB_PRIORITIES.label(row.priority),
  cell: row => (row.priority === 'routine' ? 'Routine' : <LAB_PRIORITIES.Badge of={row.priority} />),
};
export const statusColumn: Column<WorklistRow> = {
  id: 'status',
  title: 'Status',
  value: row => IMAGING_REQUEST_STATUSES.label(row.status),
  cell: row => <IMAGING_REQUEST_STATUSES.Badge of={row.status} />,
};

/** The pictures are taken: only a glance away for whoever looks for them. */
const Performed = ({ row }: { row: WorklistRow }) =>
  ['reporting', 'done'].includes(stageOf(row)) ? (
    <span role="img" aria-label="Pictures taken" style={{ color: 'var(--mantine-color-green-7)' }}>
      ✓
    </span>
  ) : (
    <span role="img" aria-label="Not taken yet" style={{ color: 'var(--mantine-color-gray-4)' }}>
      ✓
    </span>
  );

export const worklistColumns: Column<WorklistRow>[] = [
  { id: 'number', title: 'No.', value: row => row.number, width: 56 },
  patientColumn,
  {
    id: 'source',
    title: 'Requested by',
    value: row => row.sourceLabel,
    cell: row => (
      <span className="lab-two">
        <span>{row.sourceLabel}</span>
        <small>{row.refId}</small>
      </span>
    ),
  },
  modalityColumn,
  { id: 'part', title: 'Body part', value: row => row.bodyPart, whole: true },
  priorityColumn,
  {
    id: 'scheduled',
    title: 'Scheduled',
    value: row => row.scheduledAt && new Date(row.scheduledAt),
    cell: row => (row.scheduledAt ? formatDateTime(row.scheduledAt) : '—'),
  },
  statusColumn,
  { id: 'performed', title: 'Taken', sortable: false, width: 62, cell: row => <Performed row={row} /> },
];
export const exportedColumns: Column<WorklistRow>[] = [
  { id: 'ref', title: 'Request', value: row => row.refId },
  { id: 'mrn', title: 'Patient number', value: row => String(row.patient.mrn ?? '') },
  ...worklistColumns.filter(({ id }) => !['number', 'performed'].includes(id)),
];
