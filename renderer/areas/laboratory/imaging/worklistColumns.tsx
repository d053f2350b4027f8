import { formatDay, formatTime, isToday } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PatientCell } from '#ui/people/PatientCell';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { radiationDoubt } from '../services/radiation';
import { IMAGING_REQUEST_STATUSES, RADIOLOGY_MODALITIES } from '../shared/imaging/imagingWords';
import { LAB_PRIORITIES } from '../shared/requests/turnaround';
import { isOpen, isReferred, known, stageOf, type WorklistRow } from './worklistRules';
import '#areas/patients/shared/condition-tag.css';
import '../shared/requests/requests.css';

export const patientColumn: Column<WorklistRow> = {
  id: 'patient',
  title: 'Patient',
  value: row => row.patientName,
  cell: row => (
    <span className="lab-two">
      <PatientCell patient={row.patient} />
      {row.suicideWarnings.map(text => (
        <Tag key={text} className="pt-condition" color="critical">
          {text}
        </Tag>
      ))}
      {row.isolation && <Tag color="warning">{row.isolation}</Tag>}
    </span>
  ),
};
/** Who asked for it; what comes from other facilities says so. */
export const sourceColumn: Column<WorklistRow> = {
  id: 'source',
  title: 'Requested by',
  value: row => row.sourceLabel,
  cell: row => (
    <span className="lab-two">
      <span>{row.sourceLabel}</span>
      <small style={{ whiteSpace: 'nowrap' }}>
        {row.refId}
        {isReferred(row) && (
          <>
            {' · '}
            <b>Referred</b>
          </>
        )}
      </small>
    </span>
  ),
};
/** What is taken, and of which part of the body. */
export const examinationColumn: Column<WorklistRow> = {
  id: 'examination',
  title: 'Examination',
  value: row => `${RADIOLOGY_MODALITIES.label(row.modality)} ${row.bodyPart}`,
  cell: row => (
    <span className="lab-two">
      <RADIOLOGY_MODALITIES.Badge of={row.modality} dot />
      {known(row.bodyPart) ? (
        <span>{row.bodyPart}</span>
      ) : (
        isReferred(row) && (
          <span className="lab-reason" title={row.clinicalNotes}>
            {row.clinicalNotes}
          </span>
        )
      )}
      {/* Whoever places her for the picture has to know, whatever part it shows. */}
      {radiationDoubt({ modality: row.modality }, row.patient.pregnancy) && (
        <Tag color="critical">Pregnant</Tag>
      )}
    </span>
  ),
};
export const priorityColumn: Column<WorklistRow> = {
  id: 'priority',
  title: 'Priority',
  value: row => LAB_PRIORITIES.label(row.priority),
  cell: row => (row.priority === 'routine' ? 'Routine' : <LAB_PRIORITIES.Badge of={row.priority} />),
};
export const statusColumn: Column<WorklistRow> = badgeColumn(
  'status',
  'Status',
  row => row.status,
  IMAGING_REQUEST_STATUSES,
);

/** The pictures are taken: only a glance away for whoever looks for them. */
const isTaken = (row: WorklistRow) => ['reporting', 'done'].includes(stageOf(row));
function Performed({ row }: { row: WorklistRow }) {
  if (!isTaken(row)) return null;
  return (
    <span role="img" aria-label="Pictures taken" style={{ color: 'var(--mantine-color-green-7)' }}>
      ✓
    </span>
  );
}

/** How soon it is needed, and since when somebody waits for it. */
const waiting: Column<WorklistRow> = {
  ...priorityColumn,
  cell: row => (
    <span className="lab-two lab-priority">
      <span>{priorityColumn.cell?.(row)}</span>
      {isOpen(row) && row.requestedAt && (
        <small>since {(isToday(row.requestedAt) ? formatTime : formatDay)(row.requestedAt)}</small>
      )}
    </span>
  ),
};

const columns: Column<WorklistRow>[] = [
  // The first column names a row's buttons to those who hear them.
  {
    id: 'number',
    title: 'No.',
    value: row => row.patientName,
    cell: row => row.number,
    sortable: false,
    width: 52,
  },
  patientColumn,
  sourceColumn,
  examinationColumn,
  waiting,
  {
    id: 'scheduled',
    title: 'Scheduled',
    value: row => row.scheduledAt && new Date(row.scheduledAt),
    cell: row =>
      row.scheduledAt ? (
        <span className="lab-two">
          <span>{formatTime(row.scheduledAt)}</span>
          <small>{formatDay(row.scheduledAt)}</small>
        </span>
      ) : (
        '—'
      ),
  },
  statusColumn,
  { id: 'performed', title: 'Taken', sortable: false, width: 62, cell: row => <Performed row={row} /> },
];
const toBeTaken = columns.filter(({ id }) => id !== 'performed');

/** Where none is taken yet, the room belongs to what is to be examined. */
export const worklistColumns = (rows: readonly WorklistRow[]) => (rows.some(isTaken) ? columns : toBeTaken);
