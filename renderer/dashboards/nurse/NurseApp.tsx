import { NurseOfflineBanner } from '#ui/shell/OfflineBar';
import type { AroundViewsProps } from '#ui/shell/viewTable';
import { AccessNotice } from '../AccessNotice';
import { RoleDashboard } from '../RoleDashboard';
import { nurseNav } from './nurseNav';
import { AroundNurseViews, nurseViews } from './nurseViews';

const NURSES = ['nurse', 'head_nurse', 'registered_nurse'];

const Around = (props: AroundViewsProps) => (
  <>
    <AccessNotice user={props.user} access="nurse" entitled={NURSES} />
    <AroundNurseViews {...props} />
  </>
);

/** The nurse's page: sign-in, and behind it the nurse's views. */
export const NurseApp = () => (
  <RoleDashboard
    page="nurse"
    title="Nurse Dashboard"
    roleLabel="Nurse"
    admits={() => true}
    navItems={nurseNav}
    table={nurseViews}
    around={Around}
  />
);

/** The page that opens after signing in shows the state of the connection above everything. */
export const NurseAppUnderBanner = () => (
  <NurseOfflineBanner>
    <NurseApp />
  </NurseOfflineBanner>
);
