import { asText, idOf } from '#core/kit/answers';
import { type CoverageAssignment, nurseWardAssignmentService } from './nurseWardAssignmentService';
import { getCurrentShift, type Shift } from './shifts';
import { staffName } from './staffCover';

/** Somebody who looks after a bed. */
export interface BedNurse {
  /** The staff record; care teams and messages name the account. */
  id: string;
  userId: string;
  name: string;
  role: string;
}

/** Everybody whose cover of a bed goes on, each once: two assignments may name the same bed. */
function nursesIn(cover: readonly CoverageAssignment[]): BedNurse[] {
  const nurses = new Map<string, BedNurse>();
  for (const { staff, endedAt } of cover) {
    const id = idOf(staff) || asText(staff?.userId);
    if (!staff || !id || endedAt) continue;
    nurses.set(id, { id, userId: asText(staff.userId), name: staffName(staff), role: asText(staff.role) });
  }
  return [...nurses.values()];
}

/**
 * Who looks after a bed in a shift, the present one when none is named: whoever has to be told of its patient. Nobody
 * is an answer too; it fails where that could not be found out.
 */
export const nursesOfBed = async (
  bedId: string,
  shift: Shift = getCurrentShift(),
  signal?: AbortSignal,
): Promise<BedNurse[]> => nursesIn(await nurseWardAssignmentService.getBedCoverage(bedId, shift, signal));
