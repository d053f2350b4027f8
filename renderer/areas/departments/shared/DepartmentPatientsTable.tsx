/*
 * Lists the patients enrolled in a department, as a wide table or, while one of them is open, as a
 * narrow list beside that patient. Both forms draw on the same PatientList, so search, filters and
 * page carry over when one replaces the other. The rules for danger and for the risk shown are
 * shared by the two, and are exported along with the status and risk columns so that other lists
 * can mark people in the same way.
 */
import { ConditionTag, dangerOf } from '#areas/patients/shared/ConditionTag';
import { counted } from '#core/display/counts';
import { formatDay, hospitalDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { patientAge, patientName } from '#ui/people/patientFacts';
import { badgeColumn, dayColumn, patientColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { ShortPager } from '#ui/table/ShortPager';
import type { Column } from '#ui/table/tableRules';
import type { Enrolment } from '../services/enrolment';
import { ENROLMENT_STATUSES, enrolmentSourceLabel, RISK_LEVELS } from '../vocabulary';
import { DepartmentListFilterBar } from './DepartmentListFilterBar';
import { useBackToRow } from './useBackToRow';
import type { PatientList } from './usePatientList';
import { daysLate, dueDay } from './workspaceRules';
import './patients-table.css';

/** "28 days late", "today", or nothing. */
function LateText({ dueAt }: { dueAt: string }) {
  // Lateness comes first, so "today" is considered only when no day has been missed. A date still
  // to come, or none at all, shows nothing.
  const late = daysLate(dueAt);
  if (late > 0) return <em className="de-late">{counted(late, 'day')} late</em>;
  // Two formatted texts are compared here, not two dates, so this works only as long as `dueDay`
  // writes a day just as `formatDay` does. The day is the hospital's, which may differ from that
  // of the device.
  return dueAt && dueDay(dueAt) === formatDay(hospitalDay()) ? <b>today</b> : null;
}

/** Whoever is in danger now, or may come to be, has the red edge in all lists of the department. */
export const dangerOfEnrolled = (row: Enrolment) =>
  dangerOf(row) || (row.status === 'active' && row.riskLevel === 'critical' && 'Critical risk');

/** The risk that somebody has set. "Low" beside a dangerous result would calm whoever reads it. */
export const riskShown = (row: Enrolment) => (row.riskLevel === 'low' && dangerOf(row) ? '' : row.riskLevel);

/** How somebody stands with the department, and what is dangerous about them. */
export const stateColumns: Column<Enrolment>[] = [
  badgeColumn('status', 'Status', row => row.status, ENROLMENT_STATUSES, {
    sortable: false,
    // The status badge stays as it is and the dangerous condition appears under it, only for rows
    // where `dangerOf` finds one.
    below: row => dangerOf(row) && <ConditionTag of={row} />,
  }),
  badgeColumn('riskLevel', 'Risk', riskShown, RISK_LEVELS),
];

/**
 * Columns of the wide table only; the narrow list builds its rows by hand, so something added here
 * doesn't appear there.
 */
const columns: Column<Enrolment>[] = [
  { id: 'deptRegNo', title: 'Dept. no.', value: row => row.deptRegNo },
  patientColumn(row => row),
  dayColumn('enrolledAt', 'Enrolled', row => row.enrolledAt),
  { id: 'source', title: 'Source', value: enrolmentSourceLabel, sortable: false },
  ...stateColumns,
  {
    id: 'nextDueAt',
    title: 'Next follow-up',
    // A Date rather than the displayed text, so that the column has a value in order of time. The
    // cell writes the day, or "None", and adds a second line only when the follow-up is late.
    value: row => row.nextDueAt && new Date(row.nextDueAt),
    cell: twoLines(
      row => (row.nextDueAt ? dueDay(row.nextDueAt) : 'None'),
      row => daysLate(row.nextDueAt) > 0 && <LateText dueAt={row.nextDueAt} />,
    ),
  },
];

interface DepartmentPatientsTableProps {
  /** From `usePatientList`. */
  of: PatientList;
  onSelect: (enrolment: Enrolment) => void;
  /** The enrolment that is open beside the list, which then is narrow. */
  openId?: string;
}

/** The patients enrolled in a department. */
export function DepartmentPatientsTable({ of, onSelect, openId }: DepartmentPatientsTableProps) {
  // Has to stay above the early return: React needs the same hooks in the same order at each
  // render, and this component changes its form when a patient is opened or closed.
  useBackToRow(openId, of.rows);
  if (openId) return <NarrowList of={of} onSelect={onSelect} openId={openId} />;
  // Loaded gets no empty text here because the table brings its own, together with the offer to
  // clear the filters. The filter bar stands outside Loaded, so it can still be used when loading
  // fails.
  return (
    <PageCard flush>
      <DepartmentListFilterBar of={of} />
      <Loaded from={of.loaded} failed="The patients could not be loaded.">
        {() => (
          <DataTable
            label="Patients of the department"
            rows={of.rows}
            columns={columns}
            people
            critical={dangerOfEnrolled}
            onOpen={onSelect}
            {...of.table}
            filtered={of.isNarrowed}
            onClearFilters={of.clear}
            empty="No patients match these filters."
          />
        )}
      </Loaded>
    </PageCard>
  );
}

/**
 * There is a search box here but no selects, so the word "filtered" beside the count is the only
 * hint that filters chosen in the wide table still hold.
 */
function NarrowList({ of, onSelect, openId }: DepartmentPatientsTableProps) {
  // A department number or age that is missing is dropped before joining, so no lone dot is left.
  // Somebody with a low risk and a dangerous condition gets the red edge and the condition in
  // words but no risk tag, because `riskShown` is then empty.
  return (
    <PageCard flush>
      <div className="de-search">
        <SearchBox value={of.search} onChange={of.setSearch} placeholder="Name or number" width={268} />
        <small>
          {counted(of.total, 'patient')}
          {of.isNarrowed && ' · filtered'}
        </small>
      </div>
      <Loaded
        from={of.loaded}
        failed="The patients could not be loaded."
        isEmpty={() => of.rows.length === 0}
        empty="No patients match these filters."
      >
        {() => (
          <>
            <Rows label="Patients of the department" rows={of.rows}>
              {row => (
                <Row
                  key={row._id}
                  title={patientName(row)}
                  detail={
                    <>
                      {[row.deptRegNo, patientAge(row)].filter(Boolean).join(' · ')}{' '}
                      <LateText dueAt={row.nextDueAt} />
                      {dangerOf(row) && <div className="de-late">{dangerOf(row)}</div>}
                    </>
                  }
                  onOpen={() => onSelect(row)}
                  open={row._id === openId}
                  critical={Boolean(dangerOfEnrolled(row))}
                >
                  {riskShown(row) && (
                    <Tag color={RISK_LEVELS.color(row.riskLevel)}>{RISK_LEVELS.label(row.riskLevel)}</Tag>
                  )}
                </Row>
              )}
            </Rows>
            <ShortPager label="Patients of the department" {...of.table.pages} />
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
