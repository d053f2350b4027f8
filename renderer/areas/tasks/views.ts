/*
 * Registers the task views with the roles that may open them, and loads their pages only on
 * opening. For tasks, the entries under "but" replace parts of the common definition for a role,
 * so an admin gets the management page instead of the personal list.
 */
import { IconChecklist } from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';
import type { TaskOptions } from './task-management/TaskManagementPage';

declare module '#ui/shell/views' {
  interface Views {
    'staff-tasks': TaskOptions;
    tasks: TaskOptions;
  }
}

export const views = areaViews({
  tasks: {
    label: 'Tasks',
    icon: IconChecklist,
    taskBadge: true,
    for: ['admin', 'doctor', 'radiology'],
    open: () => import('./my-tasks/MyTasksView').then(m => m.MyTasksView),
    but: {
      radiology: { props: () => ({ targets: ['appointments' as const] }) },
      admin: {
        label: 'Task Management',
        open: () => import('./task-management/TaskManagementPage').then(m => m.TaskManagementPage),
        props: context => ({ options: given(context, 'tasks') }),
      },
    },
  },
  'staff-tasks': {
    for: ['admin'],
    open: () => import('./task-management/TaskManagementPage').then(m => m.TaskManagementPage),
    // The view stands after the given options, so this entry opens on the board whatever they ask
    // for.
    props: context => ({ options: { ...given(context, 'staff-tasks'), view: 'board' } }),
  },
});
