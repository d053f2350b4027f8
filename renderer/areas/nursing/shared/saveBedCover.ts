import { apiErrorMessage } from '#core/kit/errors';
import { nurseScopeService } from '../services/nurseScopeService';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { isShiftOver, type Shift } from '../services/shifts';

export interface BedCover {
  staffId: string;
  wardId: string;
  wardName?: string;
  shift: Shift;
  /** The beds to cover from now on. */
  bedIds: readonly string[];
  /** The cover that is changed, with the beds that it had. */
  existing?: { assignmentId: string; bedIds: readonly string[]; keepOnWardWhenEmpty: boolean };
  /** The staff member was not chosen here. */
  isLocked: boolean;
  /** Gives her the whole ward for good: her account, and the wards that she has. */
  addToWard?: { userId: string; wardIds: readonly string[] };
}

export interface CoverOutcome {
  message: string;
  /** She has the beds, but not the ward. */
  problem?: string;
}

const same = (a: readonly string[], b: readonly string[]) => a.filter(id => !b.includes(id));

async function changeCover(cover: BedCover): Promise<string> {
  const { assignmentId, bedIds: previous, keepOnWardWhenEmpty } = cover.existing!;
  const { bedIds } = cover;
  if (bedIds.length === 0 && !keepOnWardWhenEmpty) {
    await nurseWardAssignmentService.end(assignmentId);
    return 'Coverage ended (all beds unassigned)';
  }
  const change = { addBedIds: same(bedIds, previous), removeBedIds: same(previous, bedIds) };
  if (change.addBedIds.length + change.removeBedIds.length === 0) return 'No changes in coverage';
  await nurseWardAssignmentService.updateCoverage(assignmentId, change);
  return bedIds.length === 0 ? 'Beds cleared — still on the ward for this shift' : 'Bed coverage updated';
}

/** Puts somebody on beds for a shift, or changes or ends what they cover. */
export async function saveBedCover(cover: BedCover): Promise<CoverOutcome> {
  if (!cover.staffId) throw new Error('Select a staff member');
  // The form may have stood open since the shift before.
  if (cover.bedIds.length > 0 && isShiftOver(cover.shift))
    throw new Error('This shift is over by now. Close this, and assign the beds in the one that runs.');
  if (cover.existing) return { message: await changeCover(cover) };
  if (cover.bedIds.length === 0) throw new Error('Select at least one bed');
  const { staffId: nurseId, wardId, wardName, shift, bedIds, addToWard } = cover;
  await nurseWardAssignmentService.assign({ nurseId, wardId, ...shift, bedIds: [...bedIds] });
  if (!addToWard) return { message: cover.isLocked ? 'Beds assigned' : 'Beds assigned for this shift' };
  try {
    await nurseScopeService.setWards(addToWard.userId, [...new Set([...addToWard.wardIds, wardId])]);
    return { message: `Beds assigned, and she is now on ${wardName || 'this ward'}` };
  } catch (error) {
    const why = apiErrorMessage(error, 'that change could not be saved.');
    return {
      message: 'Beds assigned',
      problem: `Beds assigned, but she was not added to ${wardName || 'the ward'}: ${why}`,
    };
  }
}
