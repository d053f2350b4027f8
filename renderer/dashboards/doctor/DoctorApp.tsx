import { RoleDashboard } from '../RoleDashboard';
import { doctorViews } from './doctorNav';

/** The doctor's page: sign-in, and behind it the doctor's views. */
export const DoctorApp = () => (
  <RoleDashboard
    page="doctor"
    title="Doctor Dashboard"
    roleLabel="Doctor"
    dashboard={doctorViews}
    researchFrom="doctor"
  />
);
