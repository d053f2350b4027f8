/*
 * Lists one patient's emergency visits at a department in a table that offers no editing. The
 * service answer goes through patientVisitsOf, so the columns work on the same BoardVisit records
 * as the emergency board rules. Loaded stands between the load and the table: rows are drawn from
 * what was read, and a failed load shows its own sentence.
 */
import { Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { TRIAGE_LEVELS } from '#areas/emergency/services/triageLevels';
import { LevelMark } from '#areas/emergency/shared/TriageLevels';
import { ED_VISIT_STATUSES, levelOf } from '#areas/emergency/vocabulary';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { stageText, waitingText } from './emergencyBoardRules';
import { type BoardVisit, patientVisitsOf } from './emergencyRecords';
import './emergency-board.css';

const COLUMNS: Column<BoardVisit>[] = [
  {
    id: 'came',
    title: 'Arrived',
    // The raw arrival moment is the column's value; the formatted date and the visit number below
    // it are for the eye.
    value: row => row.arrivalDate,
    width: 180,
    cell: twoLines(
      row => formatDateTime(row.arrivalDate),
      row => row.visitNumber,
    ),
  },
  {
    id: 'level',
    title: 'Triage',
    value: row => levelOf(row.priority),
    align: 'left',
    width: 160,
    // A priority that yields no level falls back to the server's own label, then to "Not triaged".
    // With level_2 the level is 2 and the word is looked up under level_2, so TRIAGE_LEVELS needs
    // an entry for whatever levelOf can return.
    cell: row => {
      const level = levelOf(row.priority);
      return level ? (
        <LevelMark level={level} word={TRIAGE_LEVELS[`level_${level}`]!} />
      ) : (
        row.levelLabel || 'Not triaged'
      );
    },
  },
  {
    id: 'complaint',
    title: 'Complaint',
    value: row => row.chiefComplaint,
    cell: row => (
      <CellLines>
        {row.chiefComplaint || '—'}
        {row.provisionalDiagnosis && <small>{row.provisionalDiagnosis}</small>}
      </CellLines>
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: row => ED_VISIT_STATUSES.label(row.status),
    width: 240,
    // Without a wait there is just the badge. A wait without minutes still names its stage,
    // followed by a dash.
    cell: row => (
      <CellLines>
        <span>
          <ED_VISIT_STATUSES.Badge of={row.status} />
        </span>
        {row.wait && (
          <small>
            <span className={row.wait.breached ? 'eb-late' : undefined}>
              {stageText(row.wait.stage)} · {waitingText(row)}
            </span>
          </small>
        )}
      </CellLines>
    ),
  },
];

/** A patient's emergency visits; they are worked on elsewhere. */
export function EmergencyVisitsPanel({ departmentId, enrolment }: SpecialtyPanelProps) {
  // One tuple feeds both the request and the hook, so the two cannot name different patients. The
  // undefined fills the third parameter and lets the signal land in the fourth.
  const of = [departmentId, enrolment._id] as const;
  const visits = useSpecialtyLoad(
    async signal =>
      patientVisitsOf(await departmentWorkspaceService.emergencyPatient(...of, undefined, signal)),
    of,
  );
  return (
    <PageCard title="Emergency visits" count={visits.data?.length} flush>
      <Text size="sm" c="gray.7" px="md" py="xs">
        Emergency visits at this facility. Triage and treatment are recorded on the Emergency screens.
      </Text>
      <Loaded from={visits} failed="The emergency visits could not be loaded.">
        {rows => (
          <DataTable<BoardVisit>
            label="Emergency visits"
            rows={rows}
            columns={COLUMNS}
            empty="No emergency visits for this patient here."
          />
        )}
      </Loaded>
    </PageCard>
  );
}
