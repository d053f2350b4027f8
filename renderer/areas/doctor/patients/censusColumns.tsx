/*
 * Describes how one patient row becomes the cells of the census table. Most columns give a plain
 * value, and those that need more than text add a cell that draws badges, a picture or a tag from
 * the same row. Critical rows are judged by the rule of the home worklist, re-exported here. A
 * last step switches off sorting for the whole set.
 */
import { ED_STATUS_CHIPS } from '#areas/emergency/vocabulary';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PersonCell } from '#ui/people/PersonCell';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { dayColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { encounterType, placeOf } from '../home/worklistColumns';
import type { DoctorPatient } from '../services/worklistRow';
import { stateText } from './census';

export { isCriticalRow } from '../home/worklistColumns';

const isDead = (row: DoctorPatient) => isPatientDeceased(row);

/**
 * Death outranks whatever state the visit still has. A missing state and the text "N/A" both show
 * as a dash.
 */
function State({ of: row }: { of: DoctorPatient }) {
  if (row.isDeceased) return <Tag color="neutral">Deceased</Tag>;
  if (!row.state || row.state === 'N/A') return '—';
  const text = stateText(row.state);
  return <StateTag>{text}</StateTag>;
}

/** Number and age have columns of their own here. */
const Person = ({ of: row }: { of: DoctorPatient }) => {
  // A dash is how placeOf reports no place; it is dropped so that no lone dash stands under the
  // name.
  const place = placeOf(row);
  const { address } = useStoredPicture(row.avatar);
  return <PersonCell name={row.name} detail={place === '—' ? undefined : place} picture={address} />;
};

/** The server pages and orders the list: sorting one page of it would say nothing. */
const columns: Column<DoctorPatient>[] = [
  { id: 'name', title: 'Name', value: row => row.name, cell: row => <Person of={row} /> },
  { id: 'number', title: 'Patient ID', value: patientNumber },
  { id: 'age', title: 'Age', value: row => patientAge({ ...row }) },
  {
    id: 'type',
    title: 'Type',
    value: row => row.type,
    // The second chip needs an ED row whose lowercased status is in the vocabulary; an unknown
    // status shows the type alone.
    cell: row => (
      <>
        <encounterType.Badge of={row.type} />{' '}
        {row.type === 'ED' && ED_STATUS_CHIPS.has(row.edStatus.toLowerCase()) && (
          <ED_STATUS_CHIPS.Badge of={row.edStatus.toLowerCase()} />
        )}
      </>
    ),
  },
  dayColumn('since', 'Visit began', row => row.startedAt),
  {
    id: 'condition',
    title: 'Condition',
    value: row => row.condition,
    // The flag is placed after the spread so that it overrides the row's own and the tag follows
    // the shared rule for deceased patients.
    cell: row => <ConditionTag of={{ ...row, isDeceased: isDead(row) }} />,
  },
  { id: 'state', title: 'Status', value: row => row.state, cell: row => <State of={row} /> },
];
/**
 * Applied to all columns at once, so a column added above, or one built by dayColumn, cannot be
 * left sortable by mistake.
 */
export const censusColumns = columns.map(column => ({ ...column, sortable: false }));
