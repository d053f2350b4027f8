import {
  type NurseScope,
  type NurseScopeRow,
  normalizeNurseScopeLevels,
  validateNurseScope,
} from '../services/nurseScopeRules';
import { nurseScopeService } from '../services/nurseScopeService';

/** Changes what a nurse's lists show. Fails with the first problem of the choice. */
export async function saveNurseScopeChange(
  row: NurseScopeRow | undefined,
  scope: NurseScope | undefined,
): Promise<string | undefined> {
  if (!row?.userId || !scope) return undefined;
  const [problem] = validateNurseScope(scope, { departmentCount: row.departmentCount ?? 1 });
  if (problem) throw new Error(problem);
  const levels = normalizeNurseScopeLevels(scope);
  const wardIds = scope.wardIds ?? [];
  if (levels.includes('ward') && wardIds.length > 0) await nurseScopeService.setWards(row.userId, wardIds);
  const { reason, expiresAt } = scope;
  await nurseScopeService.set(row.userId, {
    levels,
    ...(reason && { reason }),
    ...(expiresAt && { expiresAt }),
  });
  return `Updated what ${row.firstName || 'this nurse'} can see.`;
}
