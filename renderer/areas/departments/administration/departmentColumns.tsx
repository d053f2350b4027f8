/*
 * Builds the columns of a department table, from a row's name and tags to its bed occupancy.
 * Staff, patient and bed figures come from metaOf, which asks the vocabulary for them, so the
 * columns don't read them from the row themselves. A column's value gives the bare datum, while
 * cell, where there is one, draws it through Name or Beds.
 */
import {
  type Icon,
  IconAlertTriangle,
  IconBabyCarriage,
  IconFlask,
  IconHeartbeat,
  IconMoodKid,
  IconScissors,
  IconSparkles,
  IconStethoscope,
} from '@tabler/icons-react';
import { specialtyOfDepartment } from '#areas/specialty/vocabulary';
import { Tag } from '#ui/badges/Tag';
import { CellLines } from '#ui/table/CellLines';
import type { Column } from '#ui/table/tableRules';
import type { Department } from '../services/department';
import { getDepartmentMeta } from '../vocabulary';
import { occupancyOf } from './departmentStats';
import { OccupancyBar } from './ShareBar';

/** A department with the consultation requests that wait there. */
export interface ListedDepartment extends Department {
  /**
   * Left out or 0, it draws no tag.
   */
  pending?: number;
}

/**
 * Keyed by the icon name that getDepartmentMeta gives. Two names, scissors and surgical, share one
 * picture; a name without an entry here falls back to the stethoscope in Name.
 */
const ICONS: Readonly<Record<string, Icon>> = {
  heart: IconHeartbeat,
  child: IconMoodKid,
  baby: IconBabyCarriage,
  beaker: IconFlask,
  'alert-triangle': IconAlertTriangle,
  scissors: IconScissors,
  surgical: IconScissors,
  sparkles: IconSparkles,
};

/**
 * The department goes in twice: by its name, and whole as the second argument.
 */
const metaOf = (department: Department) => getDepartmentMeta(department.name, department);

/**
 * The failed-sync tag appears only on a row that is also _isLocal; a local row without a failure
 * reads Offline instead. The read-only and locked-on tags exclude each other, since both test the
 * one state.
 */
function Name({ department }: { department: ListedDepartment }) {
  const { name, headName, state, stateReason, pending, _isLocal, _syncFailed, _syncError } = department;
  const Picture = ICONS[metaOf(department).icon] ?? IconStethoscope;
  const specialty = specialtyOfDepartment(department);
  return (
    <span className="da-name">
      <span className="da-icon">
        <Picture size={20} aria-hidden />
      </span>
      <CellLines>
        <span>
          <b>{name}</b> {specialty && <Tag title={specialty.name}>{specialty.abbreviation}</Tag>}{' '}
          {_isLocal &&
            (_syncFailed ? (
              <Tag color="critical" title={_syncError}>
                Sync Failed
              </Tag>
            ) : (
              <Tag color="warning">Offline</Tag>
            ))}{' '}
          {state === 'read_only' && (
            <Tag color="urgent" title={stateReason}>
              Read-only
            </Tag>
          )}
          {state === 'locked_on' && (
            <Tag color="info" title="Locked on by a Platform Admin">
              Locked on
            </Tag>
          )}{' '}
          {pending ? <Tag color="warning">{pending} pending</Tag> : null}
        </span>
        <small>Head: {headName || '--'}</small>
      </CellLines>
    </span>
  );
}

/**
 * Tells a department without bed figures from one with zero beds: the first gets words, the second
 * a bar at 0 and a count such as 0/0.
 */
function Beds({ department }: { department: Department }) {
  const { bedTotal, bedOccupied = 0 } = metaOf(department);
  // Only undefined leaves here. A total of 0 goes on, where occupancyOf returns undefined and the
  // bar needs the fallback to 0.
  if (bedTotal === undefined)
    return <small title="No inpatient beds - outpatient / service department">No inpatient beds</small>;
  return (
    <span className="da-share">
      <OccupancyBar percent={occupancyOf(bedOccupied, bedTotal) ?? 0} />
      {bedOccupied}/{bedTotal}
    </span>
  );
}

export const departmentColumns: Column<ListedDepartment>[] = [
  {
    id: 'name',
    title: 'Department',
    value: row => row.name,
    cell: row => <Name department={row} />,
  },
  { id: 'staff', title: 'Staff', value: row => metaOf(row).staff, width: 90 },
  { id: 'patients', title: 'Patients', value: row => metaOf(row).patientsToday, width: 100 },
  {
    id: 'beds',
    title: 'Bed occupancy',
    // The same rounded percentage that the bar shows, so 3 of 4 beds give 75, but undefined
    // instead of 0 where there are no beds.
    value: row => occupancyOf(metaOf(row).bedOccupied, metaOf(row).bedTotal),
    cell: row => <Beds department={row} />,
    align: 'left',
    width: 220,
  },
];
