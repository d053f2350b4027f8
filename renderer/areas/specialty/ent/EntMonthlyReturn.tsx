/*
 * Sets up the shared monthly return for the ENT clinic. Here are the row words, the figures to be
 * typed in and the service calls; loading, submitting and approving run in MonthlyReturn. Its
 * report comes back through the tables function, which builds three tables split by sex.
 */
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { BY_SEX, rowsOf } from '../shared/monthlyReturnRules';

/**
 * Keys pick the figures and must match the report's; the words are free to change.
 */
const SEEN = {
  new: 'Newly enrolled',
  examined: 'Examined',
  audiograms: 'Audiograms',
  tympanograms: 'Tympanograms',
};
/**
 * Includes incomplete tests, so they have a row of their own beside the grades.
 */
const HEARING = {
  normal: 'Normal',
  mild: 'Mild loss',
  moderate: 'Moderate loss',
  moderately_severe: 'Moderately severe loss',
  severe: 'Severe loss',
  profound: 'Profound loss',
  incomplete: 'Test incomplete',
};
const OPERATIONS = {
  listed: 'Listed for surgery',
  done: 'Operated',
  removed: 'Taken off the list',
  waiting: 'Waiting at the end of the month',
};

/** What happens outside the clinic, and stands in no patient's record. */
const MANUAL = [
  { key: 'hearingAidsFitted', label: 'Hearing aids fitted' },
  { key: 'schoolChildrenScreened', label: 'School children screened' },
  { key: 'outreachVisits', label: 'Outreach visits' },
];

interface EntMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

/**
 * The three service functions are passed without being called, so they must work when detached
 * from the service object.
 */
export const EntMonthlyReturn = ({ departmentId, user }: EntMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.entMonthly}
    submit={departmentWorkspaceService.submitEntMonthly}
    approve={departmentWorkspaceService.approveEntMonthly}
    narrative
    manual={MANUAL}
    tables={report => [
      { title: '1) Patients and tests', columns: BY_SEX, rows: rowsOf(report, 'attendance', SEEN) },
      {
        title: '2) Hearing, by the better ear',
        columns: BY_SEX,
        rows: rowsOf(report, 'hearing', HEARING),
        note: 'Each patient once, by the newest audiogram of the month.',
      },
      { title: '3) Operations', columns: BY_SEX, rows: rowsOf(report, 'operations', OPERATIONS) },
    ]}
    words={{
      detail: 'Counted from the clinic’s records. Only what happens outside the clinic is typed in.',
    }}
  />
);
