/*
 * Sets up the emergency department's monthly return: which service calls load, submit and approve
 * it, which numbers are typed in, and which tables are made from the report. MonthlyReturn gets
 * all this as props, and calls back with the report to build the three tables.
 */
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { TRIAGE_LEVELS } from '#areas/emergency/services/triageLevels';
import { type Fields, isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { BY_SEX, rowsOf } from '../shared/monthlyReturnRules';

/**
 * The keys must match those of the report's outcomes; the words are only for reading.
 */
const OUTCOMES = {
  discharged: 'Discharged',
  admitted: 'Admitted to a ward',
  deceased: 'Died in the department',
  left: 'Left without or against advice',
};
/**
 * These are medians and a share, not counts by sex, so waitsOf takes the total alone and their
 * table has no columns by sex.
 */
const WAITS = {
  medianDoorToTriage: 'Door to triage, median (min)',
  medianTriageToTreatment: 'Triage to treatment, median (min)',
  treatedWithinTargetPercent: 'Treated within target (%)',
};

/** A wait that nobody had is no wait of 0 minutes. */
const waitsOf = (report: Fields) =>
  rowsOf(report, 'waits', WAITS).map(row => ({
    ...row,
    counts: isRecord(row.counts) ? row.counts.total : row.counts,
  }));

const MANUAL = [
  { key: 'broughtInDead', label: 'Brought in dead' },
  { key: 'ambulanceRuns', label: 'Ambulance runs' },
  { key: 'massCasualtyIncidents', label: 'Mass casualty incidents' },
];

interface EmergencyMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

/**
 * The service's methods are passed as bare functions and do not carry the service along as "this".
 */
export const EmergencyMonthlyReturn = ({ departmentId, user }: EmergencyMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.edMonthly}
    submit={departmentWorkspaceService.submitEdMonthly}
    approve={departmentWorkspaceService.approveEdMonthly}
    narrative
    manual={MANUAL}
    tables={report => [
      {
        title: '1) Attendance by triage level',
        columns: BY_SEX,
        rows: rowsOf(report, 'attendance', { ...TRIAGE_LEVELS, none: 'Not triaged', all: 'All visits' }),
      },
      { title: '2) How they left', columns: BY_SEX, rows: rowsOf(report, 'outcomes', OUTCOMES) },
      { title: '3) Waiting times', rows: waitsOf(report) },
    ]}
    words={{
      detail: 'Counted from the emergency visits. Only what stands in no visit is typed in.',
    }}
  />
);
