/*
 * Names two task screens, each imported dynamically so that its page loads separately.
 */
import { screen } from '#ui/shell/screen';

export const taskScreens = {
  taskManagement: screen(() =>
    import('./task-management/TaskManagementPage').then(m => m.TaskManagementPage),
  ),
  myTasks: screen(() => import('./my-tasks/MyTasksView').then(m => m.MyTasksView)),
};
