import { type NurseScope, type NurseScopeRow, validateNurseScope } from '../services/nurseScopeRules';
import { nurseScopeService } from '../services/nurseScopeService';

/** Changes what a nurse's lists show. Fails with the first problem of the choice. */
export async function saveNurseScopeChange(
  row: NurseScopeRow | undefined,
  scope: NurseScope | undefined,
): Promise<string | undefined> {
  if (!row?.userId || !scope) return undefined;
  const [problem] = validateNurseScope(scope, { departmentCount: row.departmentCount ?? 1 });
  if (problem) throw new Error(problem);
  await nurseScopeService.decide(row.userId, scope);
  return `Updated what ${row.firstName || 'this nurse'} can see.`;
}
