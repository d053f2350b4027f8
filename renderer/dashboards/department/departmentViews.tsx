import { settingsScreens } from '#areas/auth/screens';
import { patientScreens } from '#areas/patients/screens';
import { staffScreens } from '#areas/staff/screens';
import { backPage, given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { commonViews } from '../commonViews';
import { DepartmentPlaceView } from './DepartmentPlaceView';
import { MyDepartmentsView } from './MyDepartmentsView';

const { messages: _messages, settings: _settings, ...common } = commonViews;

/** Every view of the departments' dashboard. */
export const departmentViews: ViewTable = {
  ...common,
  settings: view(settingsScreens.userSettings, {
    props: ({ onUserUpdate }) => ({
      onUserUpdate,
      subtitle: "How you appear to your department's members.",
    }),
    toggle: true,
  }),
  dashboard: view(MyDepartmentsView),
  departmentScreen: view(DepartmentPlaceView, {
    props: context => ({ place: given(context, 'departmentScreen') ?? {} }),
    // Nothing of one department, or of what it was asked for before, may stay on another screen.
    fresh: context => JSON.stringify(given(context, 'departmentScreen')),
    keep: (options, former) => options ?? former,
  }),
  // Of the staff's own screens only the editor of one person is opened from here.
  staff: view(staffScreens.management, { props: initialOptions('staff'), fresh: visits('staff') }),
  patientDetails: view(patientScreens.patientDetails, {
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    fresh: context => given(context, 'patientDetails')?._id,
    keep: (options, former) => options ?? former,
  }),
};
