/*
 * Registers one task management screen under two names, `tasks` and `staff-tasks`, each with its
 * own options and its own visits.
 */
import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { taskScreens } from './screens';
import type { TaskOptions } from './task-management/TaskManagementPage';

declare module '#ui/shell/views' {
  interface Views {
    tasks: TaskOptions;
    'staff-tasks': TaskOptions;
  }
}

export const views: ViewTable = {
  tasks: view(taskScreens.taskManagement, {
    props: context => ({ options: given(context, 'tasks') }),
    fresh: visits('tasks'),
  }),
  'staff-tasks': view(taskScreens.taskManagement, {
    // `view` stands after the spread, so the board wins over a view that the given options carry.
    props: context => ({ options: { ...given(context, 'staff-tasks'), view: 'board' } }),
    fresh: visits('staff-tasks'),
  }),
};
