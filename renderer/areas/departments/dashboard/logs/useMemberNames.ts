import { useMemo } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { type MemberNames, memberNames, withFormer } from './logRules';

/** What the logs call people; without it they use the names that stand in their rows. */
export function useMemberNames(departmentId: string, when = true) {
  const members = useLoaded({
    choice: [departmentId],
    when,
    load: signal => departmentWorkspaceService.listMembers(departmentId, signal),
  });
  return useMemo(() => memberNames(members.data ?? []), [members.data]);
}

/** With those who have left: whoever looks for what somebody did may look for one of them. */
export function useEverMembers(departmentId: string, people: MemberNames): MemberNames {
  const changes = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.memberHistory(departmentId, signal),
  });
  return useMemo(() => withFormer(people, changes.data ?? []), [people, changes.data]);
}
