import { expectPage, type Fields, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

/** Somebody who works in a department. */
export interface RosterMember extends Fields {
  userId?: string;
  name?: string;
  role?: string;
}

/** What happens inside one department. */
export const departmentWorkspaceService = {
  /** Who works there, with their roles. */
  roster: async (
    departmentId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Page<RosterMember>> =>
    expectPage<RosterMember>(
      await readAsSent(path`/department-workspace/${departmentId}/roster`, query, signal),
      'staff',
    ),
};
