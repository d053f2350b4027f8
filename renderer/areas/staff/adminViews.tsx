import { initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { StaffOptions } from './management/StaffManagementPage';
import { rosterView } from './rosterViews';
import { staffScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    staff: StaffOptions;
  }
}

export const views: ViewTable = {
  staff: view(staffScreens.management, {
    props: initialOptions('staff'),
    fresh: visits('staff'),
    afresh: () => true,
  }),
  ...rosterView(true),
  myShifts: view(staffScreens.myShiftsOfDesk),
};
