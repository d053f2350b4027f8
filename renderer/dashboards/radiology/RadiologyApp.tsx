import { RoleDashboard } from '../RoleDashboard';
import { radiologyViews } from './radiologyNav';

const RADIOLOGY_ROLES = [
  'radiologist',
  'radiographer',
  'radiology_technician',
  'radiology',
  'admin',
  'super_admin',
  'superadmin',
];

/** The imaging department's page: sign-in, and behind it the department's views. */
export const RadiologyApp = () => (
  <RoleDashboard
    page="radiology"
    title="Radiology Dashboard"
    roleLabel="Radiology"
    admits={roles => roles.some(role => RADIOLOGY_ROLES.includes(role))}
    refusal="Your account does not have radiology access. Some features may be restricted."
    dashboard={radiologyViews}
    home="imaging-requests"
    frame={{ showNotifications: false, collapsible: true, containerClassName: 'admin-dashboard-container' }}
  />
);
