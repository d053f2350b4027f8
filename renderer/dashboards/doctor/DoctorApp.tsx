import { RoleDashboard } from '../RoleDashboard';
import { doctorNav } from './doctorNav';
import { AroundDoctorViews, doctorViews } from './doctorViews';

/** The doctor's page: sign-in, and behind it the doctor's views. */
export const DoctorApp = () => (
  <RoleDashboard
    page="doctor"
    title="Doctor Dashboard"
    roleLabel="Doctor"
    navItems={doctorNav}
    table={doctorViews}
    around={AroundDoctorViews}
    researchFrom="doctor"
  />
);
