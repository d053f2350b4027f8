import { type ViewTable, view } from '#ui/shell/viewTable';
import { taskScreens } from './screens';

export const views: ViewTable = {
  // Nurses have no pages for orders, appointments and referrals.
  tasks: view(taskScreens.myTasks, { props: () => ({ targets: ['patientDetails'] as const }) }),
};
