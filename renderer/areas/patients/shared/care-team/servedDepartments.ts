import { staffService } from '#areas/staff/services/staffService';
import { localCache } from '#core/cache/localCache';
import { isOfflineError } from '#core/http/ApiError';
import { noteDeviceAnswer } from '#core/http/deviceAnswers';
import { asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import type { ServedDepartment } from './assignDepartmentRules';

/** The department that a record names, by whichever of the usual fields. */
export function departmentIn({ departmentId, departmentName, department }: Fields) {
  const given = isRecord(department) ? department : { name: department };
  const id = asText(departmentId) || idOf(given);
  const name = asText(firstOf(departmentName, given.name));
  return id && name ? { id, name } : undefined;
}

/**
 * Where somebody works, their own department marked. Without the server it is what this device has heard of it
 * last, or else what the staff directory says (`own`).
 */
export async function loadServedDepartments(
  userId: string,
  own: readonly ServedDepartment[],
  signal?: AbortSignal,
): Promise<readonly ServedDepartment[]> {
  const copy = `served-departments ${userId}`;
  try {
    const answer = await staffService.getServedDepartments(userId, undefined, signal);
    const departments = listOf(answer, 'departments').map(each => ({
      id: asText(firstOf(each.id, each._id)),
      name: asText(each.name),
      isHome: each.isHome === true,
    }));
    localCache.cacheResponseLater(copy, departments);
    return departments;
  } catch (error) {
    const known = localCache.getCachedResponse<ServedDepartment[]>(copy) ?? own;
    if (!isOfflineError(error) || known.length === 0) throw error;
    noteDeviceAnswer(known);
    return known;
  }
}
