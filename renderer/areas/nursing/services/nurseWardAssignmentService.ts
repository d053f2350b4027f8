import { apiClient } from '#core/http/apiClient';
import { expectRecord, type Fields, listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { Shift } from './shifts';

/** Somebody who covers a bed in a shift. */
export interface CoverageAssignment extends Fields {
  assignmentId?: string;
  staff?: {
    id?: string;
    /** The person's account, which care teams name. */
    userId?: string;
    firstName?: string;
    lastName?: string;
    email?: string;
    role?: string;
  };
  assignedAt?: string;
  /** Comes from a published roster, not from the ward. */
  publishedRoster?: boolean;
}

export interface CoveredBed extends Fields {
  bedId?: string;
  bedNumber?: string;
  assignments: CoverageAssignment[];
}

export interface NurseWardAssignment extends Shift {
  nurseId: string;
  wardId: string;
  bedIds: string[];
}

const collection = 'nurse-ward-assignments';
const assignmentsOf = (holder: Fields) => listOf<CoverageAssignment>(holder.assignments);

/** Who covers which beds of a ward in a shift. */
export const nurseWardAssignmentService = {
  assign: (assignment: NurseWardAssignment): Promise<unknown> =>
    apiClient.post('/nurse-ward-assignments', assignment, { collection, noOffline: true }),
  getBedCoverage: async (
    bedId: string,
    shift: Shift,
    signal?: AbortSignal,
  ): Promise<CoverageAssignment[]> => {
    const options = { noOffline: true, signal };
    return assignmentsOf(expectRecord(await apiClient.get(path`/beds/${bedId}/coverage`, shift, options)));
  },
  getWardCoverage: async (wardId: string, shift: Shift, signal?: AbortSignal): Promise<CoveredBed[]> => {
    const answer = await apiClient.get(path`/wards/${wardId}/nurse-coverage`, shift, { signal });
    return listOf(answer, 'beds').map(bed => ({ ...bed, assignments: assignmentsOf(bed) }));
  },
};
