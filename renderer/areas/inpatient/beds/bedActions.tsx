import type { RowAction } from '#ui/table/RowMenu';
import type { Bed, BedAllocation } from '../services/bedManagementService';
import { isHeld, isOpenTo } from '../shared/bedFacts';
import type { BedRights } from '../shared/useBedRights';

/** What the beds page can open over itself. */
export type OpenedOfBed =
  | 'bed'
  | 'admit'
  | 'transfer'
  | 'requestTransfer'
  | 'release'
  | 'discharge'
  | 'forceRelease'
  | 'takeBack'
  | 'patient'
  | 'editBed'
  | 'deleteBed';

export interface BedAction extends RowAction {
  name: OpenedOfBed;
}

/** What a bed offers in its state, to somebody with these rights; the same in its menu, its row and its dialog. */
export function bedActions(
  bed: Bed,
  allocation: BedAllocation | undefined,
  rights: BedRights,
  open: (name: OpenedOfBed, bed: Bed) => void,
): BedAction[] {
  const { mayPlace, mayEdit, mayAdd, isDoctor } = rights;
  const held = isHeld(bed);
  // Whose discharge or move waits on this device can't leave a second time.
  const mayLeave = held && !bed.isLeaving;
  const offers: [isOffered: boolean, name: OpenedOfBed, label: string, danger?: boolean][] = [
    [!held && mayPlace && isOpenTo(bed), 'admit', 'Admit'],
    // They are kept with the admission: a patient of the emergency department has none.
    [held && Boolean(bed.admissionId || allocation?.admissionId), 'patient', 'Patient'],
    [mayLeave && mayPlace && allocation !== undefined, 'transfer', 'Transfer'],
    [mayLeave && isDoctor && !bed.waitingKey, 'requestTransfer', 'Ask for a transfer'],
    [mayEdit, 'editBed', 'Edit Bed'],
    [mayLeave && isDoctor && !bed.waitingKey, 'discharge', 'Discharge', true],
    [mayLeave && mayPlace && allocation !== undefined, 'release', 'Release', true],
    [mayLeave && mayPlace && !allocation && !bed.waitingKey, 'forceRelease', 'Force release', true],
    [bed.waitingKey !== undefined, 'takeBack', 'Take back', true],
    [!held && mayAdd, 'deleteBed', 'Delete', true],
  ];
  return offers
    .filter(([isOffered]) => isOffered)
    .map(([, name, label, danger]) => ({ name, label, danger, onClick: () => open(name, bed) }));
}
