import type { ActivePatient } from '#areas/patients/services/activePatient';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { VitalChipLine } from '#areas/patients/shared/vitals/VitalsChips';
import { urgentTilesOf, vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { Tag } from '#ui/badges/Tag';
import { badgeColumn, patientColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { encounterType } from './activePatients';

/** The bed, and below it the ward, or where they are meanwhile; who has no bed is in a department. */
function placeOf({ type, visit, away }: ActivePatient): [first: string, second: string] {
  const { bed, ward, department } = visit;
  if (bed) return [bed, away || ward];
  return [away || ward || (type === 'IPD' ? 'No bed yet' : department), ''];
}

function Place({ of: row }: { of: ActivePatient }) {
  const [first, second] = placeOf(row);
  return (
    <span className="ov-place">
      {first || '—'}
      {second && <span className="ov-second">{second}</span>}
    </span>
  );
}

/** The most worrying ones; all of them are in the quick view. */
function Vitals({ of: row }: { of: ActivePatient }) {
  // The list shows who is here now: their visit's readings are of now, however long it lasts.
  const owner = { ...row, stayBegan: row.visit.began };
  const signs = urgentTilesOf(vitalsSnapshotOf(row.latestVitals), owner);
  if (signs.length === 0) return '—';
  return (
    <span className="vitals-chips">
      <VitalChipLine of={signs.slice(0, 2)} />
    </span>
  );
}

/** How they are, and below it what waits: beside each other, a finding would be cut on a small screen. */
function Status({ of: row }: { of: ActivePatient }) {
  return (
    <span className="ov-status">
      <ConditionTag of={row} />
      {row.isUnknownPatient && <Tag color="warning">Unidentified</Tag>}
      {row.dischargeReady && <Tag color="good">Discharge ready</Tag>}
      {row.pendingLabs && <Tag color="info">Labs pending</Tag>}
    </span>
  );
}

const columns: Column<ActivePatient>[] = [
  patientColumn(row => row),
  badgeColumn('type', 'Type', row => row.type, encounterType),
  { id: 'place', title: 'Ward', value: row => placeOf(row).join(' '), cell: row => <Place of={row} /> },
  { id: 'vitals', title: 'Vitals', cell: row => <Vitals of={row} /> },
  {
    id: 'status',
    title: 'Status',
    value: row => row.condition,
    cell: row => <Status of={row} />,
  },
];

/** The server pages and orders the list: sorting one page of it would say nothing. */
export const worklistColumns = columns.map(column => ({ ...column, sortable: false }));
