import { useMemo } from 'react';
import { asText } from '#core/kit/answers';
import { type Live, useLive } from '#ui/data/useLive';
import { clinicalTasksNews } from '../services/clinicalTasksNews';

/** What the server is asked for, so that it tells of the tasks of a facility. */
export const tasksOfFacility = (facilityId: string) => ({
  join: 'task:subscribe-facility',
  leave: 'task:unsubscribe-facility',
  of: { facilityId },
});

/**
 * Runs `onChange` when somebody has made, taken or finished a task of the facility, and every 30 seconds while
 * the line is down. The answer says whether it hears.
 */
export function useClinicalTasksSocket(
  facilityId: string | null | undefined,
  onChange: () => void,
  enabled = true,
): Live {
  const rooms = useMemo(() => (facilityId ? [tasksOfFacility(facilityId)] : []), [facilityId]);
  return useLive(clinicalTasksNews, {
    refresh: onChange,
    rooms,
    when: enabled && Boolean(facilityId),
    on: {
      'task:changed': (task, refresh) => {
        const where = asText(task.facilityId);
        if (!where || where === facilityId) refresh();
      },
    },
  });
}
