import type { ComponentType, ReactNode } from 'react';
import { settingsScreens } from '#auth/screens';
import { patientScreens } from '#clinical/patients/screens';
import { firstOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { messagingScreens } from '#ui/messaging/screens';
import type { ScreenProps } from '#ui/shell/screen';
import { HospitalOverviewDashboard } from '../overview/HospitalOverviewDashboard';
import { frontDeskScreens } from '../screens';
import type { Appointment } from '../services/appointment';
import { type AdminNavigation, backViewOf, offeredView, optionsOf } from './adminNavigationRules';
import { notBuilt } from './NotBuiltView';

/** What a view may ask of the page around it, besides the props that every screen gets. */
export interface AdminViewContext {
  navigation: AdminNavigation;
  onNavigate: ScreenProps['onNavigate'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

type DrawView = (props: ScreenProps, context: AdminViewContext) => ReactNode;

/**
 * A view of the table: its screen, what it gets besides the usual props, and what makes it start afresh.
 */
function view<P extends ScreenProps>(
  Screen: ComponentType<P>,
  more?: (context: AdminViewContext) => Omit<P, keyof ScreenProps>,
  freshFor?: (context: AdminViewContext) => unknown,
): DrawView {
  return (props, context) => (
    <Screen key={String(freshFor?.(context) ?? '')} {...({ ...props, ...more?.(context) } as P)} />
  );
}

const given = (context: AdminViewContext, name: string) => optionsOf(context.navigation, name);
const initialOptions = (name: string) => (context: AdminViewContext) => ({
  initialOptions: given(context, name),
});
const visits = (name: string) => (context: AdminViewContext) => context.navigation.visits[name];
const backPage = ({ navigation }: AdminViewContext) => backViewOf(navigation);

// Everybody begins here, so it comes along with the page and is not fetched after it.
const home = view(HospitalOverviewDashboard);

const theatres = (initialTab: string) =>
  view(notBuilt('operatingTheatres', 'Operating Theatres'), () => ({ initialTab }));

const diagnostics = (initialSection: string) =>
  view(notBuilt('externalDiagnostics', 'External Diagnostics'), () => ({ initialSection }));

const referrals = view(notBuilt('referrals', 'Referrals'));

/**
 * Every view of the administrators and the front desk, shown by the pages `admin-auth` and `admin`. A built
 * screen takes the place of `notBuilt(...)`, e.g. `billing: view(billingScreens.billing)`.
 */
const views: Readonly<Record<string, DrawView>> = {
  dashboard: home,
  messages: view(messagingScreens.messages, context => ({
    backPage: backPage(context),
    initialOptions: given(context, 'messages'),
  })),
  appointments: view(
    frontDeskScreens.appointments,
    context => ({
      initialView: given(context, 'appointments')?.view as string | undefined,
      initialAppointment: given(context, 'appointments')?.appointment as Appointment | null | undefined,
    }),
    visits('appointments'),
  ),
  patients: view(frontDeskScreens.patients, context => ({
    initialTab: given(context, 'patients')?.tab,
  })),
  patientDetails: view(
    patientScreens.patientDetails,
    context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    context => {
      const { _id, id, patientId } = given(context, 'patientDetails') ?? {};
      return firstOf(_id, id, patientId);
    },
  ),
  'patient-worklist': view(notBuilt('patients', 'Active Patients'), initialOptions('patient-worklist')),
  beds: view(notBuilt('beds', 'Beds & Wards'), initialOptions('beds')),
  bedsManagement: view(notBuilt('beds', 'Ward & Bed Setup'), context => ({
    onBack: () => context.onNavigate('beds'),
    initialOptions: given(context, 'bedsManagement'),
  })),
  patientAccess: view(notBuilt('staff', 'Patient Access')),
  staff: view(notBuilt('staff', 'Staff Management'), initialOptions('staff'), visits('staff')),
  allStaff: view(
    notBuilt('staff', 'All Staff'),
    initialOptions('allStaff'),
    context => given(context, 'allStaff')?.department ?? 'all',
  ),
  doctorProfile: view(notBuilt('staff', 'Doctor Profile'), initialOptions('doctorProfile')),
  staffProfile: view(frontDeskScreens.staffProfile, initialOptions('staffProfile')),
  'shift-directory': view(notBuilt('staff', 'Shift Directory'), initialOptions('shift-directory')),
  rosterBoard: view(
    notBuilt('staff', 'Roster Board'),
    context => ({ options: given(context, 'rosterBoard') }),
    context => {
      const roster = given(context, 'rosterBoard');
      return `${roster?.unitId ?? ''} ${roster?.periodId ?? ''}`;
    },
  ),
  myShifts: view(notBuilt('myShifts', 'My Shifts')),
  'access-control': view(notBuilt('staff', 'Access Control')),
  billing: view(notBuilt('billing', 'Billing & Finance')),
  departments: view(notBuilt('departments', 'Departments')),
  reports: view(notBuilt('reports', 'Reports & Analytics')),
  operatingTheatres: theatres('board'),
  theatreUtilization: theatres('utilization'),
  prnIntervalReview: view(notBuilt('prnIntervalReview', 'PRN Interval Review')),
  drugMaster: view(notBuilt('drugMaster', 'Drug Master')),
  'clinical-library': view(notBuilt('clinical-library', 'Clinical Library')),
  externalDiagnostics: diagnostics('providers'),
  providers: diagnostics('providers'),
  providerCatalog: diagnostics('catalog'),
  integration: diagnostics('integration'),
  tracking: diagnostics('tracking'),
  worklists: diagnostics('worklists'),
  mpi: diagnostics('mpi'),
  referrals,
  dataSharing: referrals,
  registry: view(notBuilt('registry', 'Birth/Child Management')),
  deceased: view(notBuilt('deceased', 'Deceased Management')),
  postmortem: view(
    notBuilt('postmortem', 'Autopsy Management'),
    context => ({ options: given(context, 'postmortem') }),
    visits('postmortem'),
  ),
  vaccineSettings: view(notBuilt('registry', 'Immunization Schedule')),
  settings: view(settingsScreens.settings, ({ onUserUpdate }) => ({ onUserUpdate })),
  emailSettings: view(messagingScreens.emailSettings),
  facilityFeatures: view(notBuilt('settings', 'Facility Features')),
  audit: view(notBuilt('audit', 'Audit Logs/Conflicts')),
  formBuilder: view(notBuilt('formBuilder', 'Form Builder')),
  approvals: view(notBuilt('approvals', 'Approvals')),
  'facility-requests': view(notBuilt('facility-requests', 'Facility Requests')),
  levelAuthority: view(notBuilt('levelAuthority', 'Level Authority')),
  tasks: view(notBuilt('tasks', 'Task Management')),
  'staff-tasks': view(notBuilt('tasks', 'Task Management'), context => ({
    options: { ...given(context, 'staff-tasks'), view: 'board' },
  })),
  documentUpload: view(patientScreens.documentUpload),
  myAssignedDocuments: view(frontDeskScreens.myAssignedDocuments),
};

/** Draws a view of the table; anything that it doesn't know is the home view. */
export function drawAdminView(
  props: ScreenProps,
  context: AdminViewContext,
  enabled: { births: boolean; deaths: boolean },
): ReactNode {
  const name = offeredView(context.navigation.view, enabled);
  const draw = Object.hasOwn(views, name) ? views[name] : undefined;
  return (draw ?? home)(props, context);
}

export const adminViewNames = Object.keys(views);
