import { asText, firstOf, listOf } from '#core/kit/answers';
import { staffService } from '#services/staff/services/staffService';
import type { ServedDepartment } from './assignDepartmentRules';

/** Where somebody works, their own department marked. */
export async function loadServedDepartments(
  userId: string,
  signal: AbortSignal,
): Promise<ServedDepartment[]> {
  const answer = await staffService.getServedDepartments(userId, undefined, signal);
  return listOf(answer, 'departments').map(each => ({
    id: asText(firstOf(each.id, each._id)),
    name: asText(each.name),
    isHome: each.isHome === true,
  }));
}
