import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { MyDepartment } from '#areas/departments/services/workspace/access';
import { mayDecideReferrals } from '#areas/departments/shared/workspaceRules';
import { useLoaded } from '#ui/data/useLoaded';
import type { Waiting } from './departmentNav';

const texts = (count: number, one: string, many: string) => ({
  count,
  title: count === 1 ? `1 ${one}` : `${count} ${many}`,
});

/** What waits in a department for the person to decide; what they may not decide is not asked for. */
export function useWaitingForHead(department: MyDepartment | undefined): Waiting {
  const id = department?._id ?? '';
  const referrals = useLoaded({
    choice: [id],
    when: department !== undefined && mayDecideReferrals({ ...department.access, state: department.state }),
    load: async signal => {
      const rows = await departmentWorkspaceService.incomingReferrals(id, 'open', undefined, signal);
      // As many as the screen shows that the number stands beside.
      return rows.filter(({ type }) => type === 'internal');
    },
    changes: ['referrals', 'enrolments'],
  });
  const requests = useLoaded({
    choice: [id],
    when: department?.access.canManageMembers === true,
    load: signal => departmentWorkspaceService.listRequests(id, signal),
    changes: ['enrolments'],
  });
  return {
    referrals:
      referrals.data &&
      texts(referrals.data.length, 'referral waits for an answer', 'referrals wait for an answer'),
    staff: requests.data && texts(requests.data.length, 'person asks for access', 'people ask for access'),
  };
}
