import { NurseOfflineBanner } from '#ui/shell/OfflineBar';
import { RoleDashboard } from '../RoleDashboard';
import { nurseViews } from './nurseNav';

/** The nurse's page: sign-in, and behind it the nurse's views. */
export const NurseApp = () => (
  <RoleDashboard page="nurse" title="Nurse Dashboard" roleLabel="Nurse" dashboard={nurseViews} />
);

/** The page that opens after signing in shows the state of the connection above everything. */
export const NurseAppUnderBanner = () => (
  <NurseOfflineBanner>
    <NurseApp />
  </NurseOfflineBanner>
);
