/*
 * Gives radiology the own-tasks screen with appointments as its one target.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { taskScreens } from './screens';

export const views: ViewTable = {
  tasks: view(taskScreens.myTasks, { props: () => ({ targets: ['appointments' as const] }) }),
};
