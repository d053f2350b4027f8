import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';
import { RoleDashboard } from '../RoleDashboard';
import { doctorViews } from './doctorNav';

const app = (
  <RoleDashboard
    page="doctor"
    title="Doctor Dashboard"
    roleLabel="Doctor"
    dashboard={doctorViews}
    researchFrom="doctor"
  />
);

/** The doctor's page: sign-in, and behind it the doctor's views. */
export const DoctorApp = () => <PageUnderBar bar={bannerText(useConnectionBanner())}>{app}</PageUnderBar>;
