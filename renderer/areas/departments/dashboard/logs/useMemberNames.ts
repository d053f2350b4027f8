import { useMemo } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { memberNames } from './logRules';

/** What the logs call people; without it they use the names that stand in their rows. */
export function useMemberNames(departmentId: string, when = true) {
  const members = useLoaded({
    choice: [departmentId],
    when,
    load: signal => departmentWorkspaceService.listMembers(departmentId, signal),
  });
  return useMemo(() => memberNames(members.data ?? []), [members.data]);
}
