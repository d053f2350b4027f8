/*
 * Turns what was typed for a bed into the requests that store it. `bedDraftOf` fills the form,
 * `fieldsOf` builds the part that all requests share, and `updateBed`, `createBed` and
 * `createBeds` add the state and the stream, each by its own rule. An update may take up to three
 * requests in a fixed order when a cleaning has to be recorded on the way.
 */
import type { Fields } from '#core/kit/answers';
import { typedNumber } from '#core/kit/typedNumber';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { needsTerminalClean } from '../shared/bedFacts';
import { type BedEquipment, PROTECTED_BED_STATUSES } from '../vocabulary';

/** What is entered of a bed; texts as typed. */
export interface BedDraft extends Record<BedEquipment, boolean> {
  bedNumber: string;
  bedType: string;
  status: string;
  roomNumber: string;
  dailyRate: string;
  notes: string;
  stream: string;
  equipment: string[];
}

export const bedDraftOf = (bed?: Bed): BedDraft => ({
  bedNumber: bed?.bedNumber ?? '',
  bedType: bed?.bedType ?? 'standard',
  status: bed?.status ?? 'available',
  roomNumber: bed?.roomNumber ?? '',
  dailyRate: bed?.dailyRate === undefined ? '' : String(bed.dailyRate),
  notes: bed?.notes ?? '',
  stream: bed?.stream ?? '',
  equipment: bed?.equipment ?? [],
  hasOxygen: bed?.hasOxygen === true,
  hasSuction: bed?.hasSuction === true,
  hasMonitor: bed?.hasMonitor === true,
  hasVentilator: bed?.hasVentilator === true,
});

/**
 * Status and stream are taken out here so that no caller sends them unawares. The typed rate
 * "12,50" becomes 12.5, and an empty one becomes 0.
 */
function fieldsOf({ status, stream, dailyRate, ...draft }: BedDraft, wardId: string): Fields {
  return {
    ...draft,
    bedNumber: draft.bedNumber.trim(),
    roomNumber: draft.roomNumber.trim(),
    notes: draft.notes.trim(),
    wardId,
    dailyRate: typedNumber(dailyRate) ?? 0,
  };
}

/** A bed held by its patient keeps its state, whatever the form says. */
export async function updateBed(bed: Bed, draft: BedDraft, isCleanConfirmed: boolean): Promise<void> {
  const isProtected = PROTECTED_BED_STATUSES.includes(bed.status);
  // Undefined means that the state is left out of the request: the bed is protected, nothing was
  // chosen or nothing changed.
  const next = isProtected || !draft.status || draft.status === bed.status ? undefined : draft.status;
  // A cleared stream must reach the server too.
  const fields = { ...fieldsOf(draft, bed.wardId), stream: draft.stream || null };
  const isCleaning = bed.status === 'cleaning';
  if (next && ((isCleaning && next === 'available') || needsTerminalClean(bed, next))) {
    // A bed that is not yet in cleaning is put there first, together with the other fields, and
    // only then is the cleaning completed. A failure in between leaves these fields stored.
    await bedManagementService.update(bed.id, isCleaning ? fields : { ...fields, status: 'cleaning' });
    await bedManagementService.completeCleaning(bed.id, isCleanConfirmed, bed);
    // Any target other than 'available' is set by a last request, after the cleaning is completed.
    if (next !== 'available') await bedManagementService.update(bed.id, { status: next });
  } else await bedManagementService.update(bed.id, next ? { ...fields, status: next } : fields);
}

export const createBed = (wardId: string, draft: BedDraft): Promise<Bed> =>
  bedManagementService.create({
    ...fieldsOf(draft, wardId),
    status: draft.status || 'available',
    ...(draft.stream && { stream: draft.stream }),
  });

/** Several beds at once, numbered by the server after those that the ward has. */
export function createBeds(wardId: string, draft: BedDraft, prefix: string, count: number): Promise<unknown> {
  // The bed number and the further equipment are dropped, as the form does not ask for them when
  // several beds are made.
  const { bedNumber, equipment, ...fields } = fieldsOf(draft, wardId);
  return bedManagementService.createMultiple({
    ...fields,
    prefix: prefix.trim(),
    count,
    status: draft.status || 'available',
    ...(draft.stream && { stream: draft.stream }),
  });
}
