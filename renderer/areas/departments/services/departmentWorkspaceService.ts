import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

/** What happens inside one department. */
export const departmentWorkspaceService = {
  /** Who works there, with their roles. */
  roster: (departmentId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/department-workspace/${departmentId}/roster`, query, signal),
};
