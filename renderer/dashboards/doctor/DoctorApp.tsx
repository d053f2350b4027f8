import type { AroundViewsProps } from '#ui/shell/viewTable';
import { AccessNotice } from '../AccessNotice';
import { RoleDashboard } from '../RoleDashboard';
import { doctorNav } from './doctorNav';
import { AroundDoctorViews, doctorViews } from './doctorViews';

const Around = (props: AroundViewsProps) => (
  <>
    <AccessNotice user={props.user} access="doctor" entitled={['doctor']} />
    <AroundDoctorViews {...props} />
  </>
);

/** The doctor's page: sign-in, and behind it the doctor's views. */
export const DoctorApp = () => (
  <RoleDashboard
    page="doctor"
    title="Doctor Dashboard"
    roleLabel="Doctor"
    admits={() => true}
    navItems={doctorNav}
    table={doctorViews}
    around={Around}
    researchFrom="doctor"
  />
);
