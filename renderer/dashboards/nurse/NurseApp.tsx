import { useOtherClock } from '#areas/staff/services/useOtherClock';
import { NurseOfflineBanner } from '#ui/shell/OfflineBar';
import { RoleDashboard } from '../RoleDashboard';
import { nurseViews } from './nurseNav';

/** The nurse's page: sign-in, and behind it the nurse's views. */
export const NurseApp = () => (
  <RoleDashboard page="nurse" title="Nurse Dashboard" roleLabel="Nurse" dashboard={nurseViews} />
);

/** Always the same one: it is not drawn anew with each minute of the clock. */
const app = <NurseApp />;

/** The page that opens after signing in shows the state of the connection above everything. */
export const NurseAppUnderBanner = () => (
  <NurseOfflineBanner clock={useOtherClock()}>{app}</NurseOfflineBanner>
);
