/*
 * Fits the shared monthly return to surgery with two tables split by urgency, a few typed figures
 * and a narrative. MonthlyReturn gets the service's own load and approve, while submit goes
 * through a small wrapper that tidies the narrative. The constants pair the keys of the report
 * with the words on screen.
 */
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { rowsOf } from '../shared/monthlyReturnRules';

/**
 * Shared by both tables. The total is a column with a key of its own like the others; nothing here
 * adds up the four urgencies.
 */
const BY_URGENCY = [
  { key: 'emergency', label: 'Emergency' },
  { key: 'urgent', label: 'Urgent' },
  { key: 'soon', label: 'Soon' },
  { key: 'routine', label: 'Routine' },
  { key: 'total', label: 'Total' },
];

/**
 * The order matters for reading: "Of these" in the overdue row refers to the waiting row directly
 * above it.
 */
const WAITING = {
  listed: 'Listed in the month',
  done: 'Operated',
  removed: 'Taken off the list',
  waiting: 'Waiting at the end of the month',
  overdue: 'Of these, past their target',
};
const AFTERWARDS = {
  complications: 'With a complication',
  readmitted: 'Readmitted',
  died: 'Died',
  notRecorded: 'Outcome not recorded',
};

/**
 * Figures that the waiting list cannot supply, which is why they are typed in by hand.
 */
const MANUAL = [
  { key: 'theatreSessionsPlanned', label: 'Theatre sessions planned' },
  { key: 'theatreSessionsHeld', label: 'Theatre sessions held' },
  { key: 'unplannedReturnsToTheatre', label: 'Unplanned returns to theatre' },
];

interface SurgeryMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

/** A narrative of blanks is none. */
const submit: typeof departmentWorkspaceService.submitSurgeryMonthly = (departmentId, body) =>
  departmentWorkspaceService.submitSurgeryMonthly(departmentId, {
    ...body,
    narrative: asText(body.narrative).trim() || undefined,
  });

/**
 * The wrapper above is what gets passed as submit. A narrative of three spaces trims to an empty
 * text and goes out as undefined, while " Two lists lost " goes out without its outer spaces.
 */
export const SurgeryMonthlyReturn = ({ departmentId, user }: SurgeryMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.surgeryMonthly}
    submit={submit}
    approve={departmentWorkspaceService.approveSurgeryMonthly}
    note
    narrative
    manual={MANUAL}
    tables={report => [
      { title: '1) Waiting list', columns: BY_URGENCY, rows: rowsOf(report, 'waitlist', WAITING) },
      { title: '2) After the operation', columns: BY_URGENCY, rows: rowsOf(report, 'outcomes', AFTERWARDS) },
    ]}
    words={{
      detail: 'Counted from the waiting list. Only what the theatre’s sessions were is typed in.',
      submitted: ({ version }) => `Submitted as version ${asText(version)}.`,
    }}
  />
);
