import { counted } from '#core/display/counts';
import { apiErrorMessage, isForbidden } from '#core/kit/errors';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { needsTerminalClean } from '../shared/bedFacts';
import { MANUAL_BED_STATUSES, PROTECTED_BED_STATUSES } from '../vocabulary';

const NOT_CLEAN = 'a terminal clean is still to be done, change them to cleaning and complete it there';

interface FailedBed {
  bed: Bed;
  error: unknown;
}

/** "2 beds not changed (A1, A2): you don't have permission to change these beds." */
function failedBedsText(failed: readonly FailedBed[], target: string): string {
  const [first] = failed;
  if (!first) return '';
  const numbers = failed.slice(0, 5).map(({ bed }) => bed.bedNumber);
  const wasCleaned = first.bed.status === 'cleaning' && target === 'available';
  const reason = isForbidden(first.error)
    ? `you don't have permission to ${wasCleaned ? 'mark beds clean' : 'change these beds'}`
    : apiErrorMessage(first.error, 'the server refused the change').replace(/\.$/, '');
  const beds = counted(failed.length, 'bed');
  return `${beds} not changed (${numbers.join(', ')}${failed.length > 5 ? '…' : ''}): ${reason}.`;
}

/** The beds that a change by hand would touch: not those with their patient, nor those in that state already. */
export const bedsToChange = (chosen: readonly Bed[], target: string): Bed[] =>
  chosen.filter(({ status }) => status !== target && !PROTECTED_BED_STATUSES.includes(status));

/** Moves beds to one of the states that people set by hand, one after the other; a failure stops none. */
export async function applyBulkBedStatus(chosen: readonly Bed[], target: string): Promise<number> {
  if (!(MANUAL_BED_STATUSES as readonly string[]).includes(target)) return 0;
  const failed: FailedBed[] = [];
  const beds = bedsToChange(chosen, target);
  const change = async (bed: Bed): Promise<unknown> => {
    if (bed.status === 'cleaning' && target === 'available')
      return bedManagementService.completeCleaning(bed.id, false, bed);
    if (needsTerminalClean(bed, target)) throw new Error(NOT_CLEAN);
    return bedManagementService.update(bed.id, { status: target });
  };
  for (const bed of beds) await change(bed).catch((error: unknown) => void failed.push({ bed, error }));
  if (failed.length > 0) throw new Error(failedBedsText(failed, target));
  return beds.length;
}
