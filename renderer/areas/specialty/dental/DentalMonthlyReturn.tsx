import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { BY_SEX, rowsOf } from '../shared/monthlyReturnRules';
import type { ManualFigure } from '../shared/returnWords';

const SEEN = { seen: 'Patients seen', new: 'Newly enrolled', caries: 'With new caries' };

const DONE = {
  filling: 'Fillings',
  root_canal: 'Root canals',
  crown: 'Crowns',
  extraction: 'Extractions',
  sealant: 'Sealants',
  scaling: 'Scaling and polishing',
  other: 'Other treatments',
};

/** What happens outside the clinic, and stands in no patient's record. */
const MANUAL: readonly ManualFigure[] = [
  { key: 'outreachVisits', label: 'Outreach visits' },
  { key: 'schoolChildrenScreened', label: 'School children screened' },
];

interface DentalMonthlyReturnProps {
  departmentId: string;
  user: StoredSessionUser;
}

export const DentalMonthlyReturn = ({ departmentId, user }: DentalMonthlyReturnProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.dentalMonthly}
    submit={departmentWorkspaceService.submitDentalMonthly}
    approve={departmentWorkspaceService.approveDentalMonthly}
    narrative
    manual={MANUAL}
    tables={report => [
      { title: '1) Patients', columns: BY_SEX, rows: rowsOf(report, 'attendance', SEEN) },
      {
        title: '2) Treatments completed',
        columns: BY_SEX,
        rows: rowsOf(report, 'treatment', DONE),
        note: 'Each treatment counts, also several of one patient.',
      },
    ]}
    words={{
      detail: 'Counted from the clinic’s records. Only what happens outside the clinic is typed in.',
    }}
  />
);
