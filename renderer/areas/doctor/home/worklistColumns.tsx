import { ConditionTag, isInDanger } from '#areas/patients/shared/ConditionTag';
import { VitalChipLine } from '#areas/patients/shared/vitals/VitalsChips';
import { tilesOfRow, urgentTilesOf, vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { asText } from '#core/kit/answers';
import type { DateValue } from '#core/kit/dates';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { CutText } from '#ui/page/CutText';
import { PatientCell } from '#ui/people/PatientCell';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { DoctorPatient } from '../services/worklistRow';
import { conditionClass, pendingText, statusText } from './homeRules';

export const encounterType = vocabulary({ IPD: ['IPD'], OPD: ['OPD'], ED: ['ED'] });

/** The record calls for somebody, whatever the visit's state is. */
const isIll = ({ condition }: DoctorPatient) =>
  ['critical', 'high', 'moderate'].includes(conditionClass(condition));
/** As in all lists: what nobody has answered, and an urgent triage, go before the word that somebody chose earlier. */
export const isCriticalRow = (row: DoctorPatient) =>
  isInDanger(row) || conditionClass(row.condition) === 'critical';

/** "MW-03, Medical Ward"; of who is not there, "MW-03, Recovery". */
export function placeOf({ state, ward, bed, department, away }: DoctorPatient): string {
  const number = typeof bed === 'object' ? '' : asText(bed);
  const other = state === 'Admitted' ? 'No bed yet' : asText(department);
  return [number, away || ward].filter(Boolean).join(', ') || other || '—';
}

/** The two most worrying signs; without readings that can be judged, what the server wrote of them. */
export function Vitals({ of: row }: { of: DoctorPatient }) {
  const { dateOfBirth, age, pregnancy, startedAt } = row;
  const owner = { dateOfBirth, age, pregnancy, stayBegan: startedAt as DateValue };
  const signs = urgentTilesOf(vitalsSnapshotOf(row.latestVitals), owner);
  if (signs.length > 0) {
    return (
      <span className="vitals-chips">
        <VitalChipLine of={tilesOfRow(signs, 2)} />
      </span>
    );
  }
  const written = asText(row.clinical.vitals).trim();
  if (!written || written === '--') return '—';
  return (
    <span className="vitals-chips">
      {written.split(/[·,]/).map(part => (
        <Tag key={part}>{part.trim()}</Tag>
      ))}
    </span>
  );
}

/** What stands out, and below it what is to be done next. */
function Flags({ of: row }: { of: DoctorPatient }) {
  const pending = pendingText(row);
  const hasFlags = row.isUnknownPatient || row.dischargeReady || row.hasPendingLabs;
  if (!hasFlags && pending === '—') return '—';
  return (
    <span className="dr-tags">
      {row.isUnknownPatient && <Tag color="warning">Unidentified</Tag>}
      {row.dischargeReady && <Tag color="good">Discharge Ready</Tag>}
      {row.hasPendingLabs && <Tag color="info">Labs Pending</Tag>}
      {pending !== '—' && <CutText className="dr-second">{pending}</CutText>}
    </span>
  );
}

function Place({ of: row }: { of: DoctorPatient }) {
  const [first = '—', ...second] = placeOf(row).split(', ');
  return (
    <span className="dr-place">
      {first}
      {second.length > 0 && <span className="dr-second">{second.join(', ')}</span>}
    </span>
  );
}

const PatientOfRow = ({ of: row }: { of: DoctorPatient }) => (
  <PatientCell patient={row} picture={useStoredPicture(row.avatar).address} />
);

export const worklistColumns: Column<DoctorPatient>[] = [
  { id: 'patient', title: 'Patient', value: row => row.name, cell: row => <PatientOfRow of={row} /> },
  // Beside the name: at the right it would be the first to leave a small screen.
  {
    id: 'status',
    title: 'Status',
    value: statusText,
    cell: row =>
      isCriticalRow(row) || isIll(row) ? <ConditionTag of={row} /> : <StateTag>{statusText(row)}</StateTag>,
  },
  badgeColumn('type', 'Type', row => row.type, encounterType),
  { id: 'ward', title: 'Ward', value: placeOf, cell: row => <Place of={row} /> },
  { id: 'vitals', title: 'Vitals', cell: row => <Vitals of={row} /> },
  { id: 'flags', title: 'Flags', cell: row => <Flags of={row} /> },
];
