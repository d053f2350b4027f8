import { liveChannel } from '#core/live/liveChannel';

/** Tasks that others make, take or finish, told at once to everybody of the facility. */
export const clinicalTasksNews = liveChannel('/clinical-tasks', ['task:changed']);
