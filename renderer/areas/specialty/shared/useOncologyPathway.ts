import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { DepartmentReferral } from '#areas/departments/services/workspace/queue';
import { referralsService } from '#areas/referrals/services/referralsService';
import { readAllPages } from '#core/kit/allPages';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { goesToOncology, oncologyDepartmentOf } from './oncologyReferral';

/** What a department has sent to the facility's department for cancer, of one patient or of all, the newest first. */
async function sentToOncology(departmentId: string, patientId: string | undefined, signal: AbortSignal) {
  const department = oncologyDepartmentOf(
    await referralsService.getFacilityDepartments(getFacilityId() ?? '', signal),
  );
  if (!department) return { department, referrals: [] };
  const { rows } = await readAllPages<DepartmentReferral>(async (page, limit) => {
    const query = { status: 'all', limit, page };
    const found = await departmentWorkspaceService.sentReferrals(departmentId, query, signal);
    return { data: found.rows, total: found.total };
  });
  const referrals = rows.filter(
    each => (!patientId || each.patientId === patientId) && goesToOncology(each, department),
  );
  return { department, referrals };
}

/** The way of patients to the department for cancer. A facility without one is told from a look-up that failed. */
export const useOncologyPathway = (departmentId: string, patientId?: string, when = true) =>
  useLoaded({
    choice: [departmentId, patientId],
    load: signal => sentToOncology(departmentId, patientId, signal),
    changes: ['enrolments', 'referrals'],
    when,
  });
