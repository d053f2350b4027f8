import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { BY_SEX, rowsOf } from '../shared/monthlyReturnRules';
import type { ManualFigure } from '../shared/returnWords';

const PATIENTS = {
  registered: 'On the register',
  new: 'New this month',
  diagnosed: 'Diagnosed this month',
  lateStage: 'Diagnosed in stage III or IV',
};

const TREATMENT = {
  cycles: 'Cycles given',
  reduced: 'With a reduced dose',
  toxic: 'With a side-effect of grade 3 or more',
};

/** What other facilities do for the clinic's patients. */
const MANUAL: readonly ManualFigure[] = [
  { key: 'sentForRadiotherapy', label: 'Patients sent away for radiotherapy' },
  { key: 'tumourBoards', label: 'Tumour boards held' },
];

interface OncologyMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

export const OncologyMonthlyReturn = ({ departmentId, user }: OncologyMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.oncologyMonthly}
    submit={departmentWorkspaceService.submitOncologyMonthly}
    approve={departmentWorkspaceService.approveOncologyMonthly}
    narrative
    manual={MANUAL}
    tables={report => [
      { title: '1) Patients', columns: BY_SEX, rows: rowsOf(report, 'patients', PATIENTS) },
      { title: '2) Treatment', columns: BY_SEX, rows: rowsOf(report, 'treatment', TREATMENT) },
    ]}
    words={{ detail: 'Counted from the register. Only what the register can’t count is typed in.' }}
  />
);
