/*
 * Turns the one `opened` value of the beds page into the dialog that belongs to it. BedDialogs
 * answers the names that need no bed, such as the finder, the board or the forms of a ward, and
 * passes the rest to DialogOfBed. A dialog leads to another by calling `open` with a new value and
 * closes by setting it to undefined, so the page holds one at a time. The data comes from
 * BedsState, whose `reload` is handed down for use after a change.
 */
import { type Dispatch, type SetStateAction, useState } from 'react';
import { WardSupplyDialog } from '#areas/pharmacy/shared/wardSupplyDialogs';
import type { Bed, Ward } from '../services/bedManagementService';
import type { Stay } from '../services/stay';
import { BedFormDialog } from '../setup/BedFormDialog';
import { WardFormDialog } from '../setup/WardFormDialog';
import type { ChosenBed } from '../shared/admissionTypes';
import { bedLabel, isHeld } from '../shared/bedFacts';
import { AdmitTransferModal, DischargeSummaryEditor } from '../shared/inpatientDialogs';
import type { BedRights } from '../shared/useBedRights';
import { BedBoard } from './BedBoard';
import { BedDialog } from './BedDialog';
import { BedFinder } from './BedFinder';
import { BedPatientDetailsDialog } from './BedPatientDetailsDialog';
import type { OpenedOfBed } from './bedActions';
import { DeleteWardOrBedDialog } from './DeleteWardOrBedDialog';
import { ForceReleaseDialog } from './ForceReleaseDialog';
import { OccupantDialog } from './OccupantDialog';
import type { BedsState } from './useBedsPage';

/**
 * `name` picks the dialog, and the other fields are what that dialog needs. `'bed' in opened`
 * tells the first group from the others, so a new name with a `bed` field ends up in DialogOfBed.
 */
export type Opened =
  | { name: OpenedOfBed; bed: Bed }
  | { name: 'finder' | 'board' | 'directTransfer' | 'addWard' }
  | { name: 'addBeds' | 'editWard' | 'deleteWard' | 'supply'; ward: Ward }
  | { name: 'place'; stay: Stay }
  | { name: 'summary'; admissionId: string; patientId: string };

interface BedDialogsProps {
  opened: Opened;
  open: Dispatch<SetStateAction<Opened | undefined>>;
  state: BedsState;
  rights: BedRights;
}

const chosen = (bed: Bed): ChosenBed => ({
  wardId: bed.wardId,
  wardName: bed.wardName,
  bedId: bed.id,
  bedNumber: bed.bedNumber,
  ...(bed.status === 'reserved' && { reservation: bedLabel(bed) }),
});

/** These are about the person in the bed, not about the bed. */
const ABOUT_PATIENT: readonly string[] = [
  'transfer',
  'requestTransfer',
  'release',
  'discharge',
  'forceRelease',
  'takeBack',
];

/** Whatever the beds page opens over itself. */
export function BedDialogs({ opened, open, state, rights }: BedDialogsProps) {
  const close = () => open(undefined);
  const wards = state.wards.data ?? [];
  const { reload } = state;
  // Without `mayPlace`, `onAdmit` is undefined and BedFinder leaves out its Admit buttons.
  if (opened.name === 'finder')
    return (
      <BedFinder
        wards={wards}
        scope={state.scope}
        onAdmit={rights.mayPlace ? bed => open({ name: 'admit', bed }) : undefined}
        onGoToWard={bed => {
          state.showWard(bed.wardId, bed.id);
          close();
        }}
        onOpen={bed => open({ name: 'bed', bed })}
        onClose={close}
      />
    );
  // An undefined `place` lets BedBoard fall back to 'Hospital'; a department without a name is
  // called 'Department'.
  if (opened.name === 'board')
    return (
      <BedBoard
        wards={wards}
        place={state.scope && (state.scope.departmentName ?? 'Department')}
        reloadWards={() => void state.wards.reload()}
        onClose={close}
      />
    );
  if (opened.name === 'directTransfer')
    return <AdmitTransferModal mode="ipd-transfer" onClose={close} onDone={() => void reload()} />;
  if (opened.name === 'place') {
    const { _id: admissionId, patientId, patientName, patient } = opened.stay;
    // The `patientId` of the stay is set after the spread, as both `_id` and `id`, so that an id
    // in the patient record cannot replace it.
    return (
      <AdmitTransferModal
        mode="ipd-transfer"
        patient={{
          name: patientName,
          ...patient,
          _id: patientId,
          id: patientId,
          type: 'IPD',
          admissionId,
          bedNumber: '',
        }}
        onClose={close}
        onDone={() => void reload()}
      />
    );
  }
  if (opened.name === 'addWard') return <WardFormDialog reload={reload} onClose={close} />;
  if (opened.name === 'addBeds') return <BedFormDialog ward={opened.ward} reload={reload} onClose={close} />;
  if (opened.name === 'editWard')
    return <WardFormDialog ward={opened.ward} reload={reload} onClose={close} />;
  if (opened.name === 'supply')
    return <WardSupplyDialog ward={opened.ward} wardData={wards} onClose={close} />;
  if (opened.name === 'deleteWard') {
    const { ward } = opened;
    // The loaded beds are those of the ward on show, so they can answer for that ward alone; for
    // another, its counters must do.
    const known = ward.id === state.wardId ? state.beds.data : undefined;
    // No occupied bed but one with a pending discharge gives 0 + 1 > 0, so the ward still counts
    // as holding patients.
    const counted = (ward.occupiedBeds ?? 0) + (ward.pendingDischargeBeds ?? 0) > 0;
    const holdsPatients = known ? known.some(isHeld) : counted;
    return (
      <DeleteWardOrBedDialog
        target={{ kind: 'ward', id: ward.id, name: ward.name, holdsPatients }}
        reload={reload}
        onClose={close}
      />
    );
  }

  if (opened.name === 'summary') return <DischargeSummaryEditor {...opened} onClose={close} />;
  if (!('bed' in opened)) return null;

  const dialog = { opened, open, state, rights };
  // Another bed or another name gives a new key, such as 'transfer b1' after 'bed b1', and so a
  // new mount. Without it `first` would keep the bed with which the component began.
  return <DialogOfBed key={`${opened.name} ${opened.bed.id}`} {...dialog} />;
}

type OfBed = Extract<Opened, { bed: Bed }>;

function DialogOfBed({ opened, open, state, rights }: BedDialogsProps & { opened: OfBed }) {
  const close = () => open(undefined);
  const { reload } = state;
  // Somebody else may lie there before the dialog is done: it must go on with the person whom it named first.
  const [first] = useState(() => ({ bed: opened.bed, allocation: state.allocationOf(opened.bed) }));
  // Of the bed itself, what others changed meanwhile holds.
  const present = state.beds.data?.find(({ id }) => id === opened.bed.id) ?? opened.bed;
  // 'transfer' and 'discharge' keep the bed and allocation of the first render, while 'bed' and
  // 'editBed' follow the loaded list. A new action about a patient has to be entered in
  // ABOUT_PATIENT, or a refresh could change the person in the midst of it.
  const { bed, allocation } = ABOUT_PATIENT.includes(opened.name)
    ? first
    : { bed: present, allocation: state.allocationOf(present) };
  const ward = state.wards.data?.find(({ id }) => id === bed.wardId);
  switch (opened.name) {
    case 'bed':
      return (
        <BedDialog
          bed={bed}
          allocation={allocation}
          rights={rights}
          open={(name, of) => open({ name, bed: of })}
          onClose={close}
        />
      );
    case 'admit':
      return <AdmitTransferModal bed={chosen(bed)} onClose={close} onDone={() => void reload()} />;
    // `onClose` may run after `onDischarged` has opened the summary. Its updater sees the newest
    // value and keeps a summary, where a plain `close` would shut it at once.
    case 'transfer':
    case 'requestTransfer':
    case 'release':
    case 'discharge':
      return (
        <OccupantDialog
          name={opened.name}
          bed={bed}
          allocation={allocation}
          reload={reload}
          onDischarged={({ admissionId, waits }) => {
            void reload();
            // A doctor goes on with the summary; the stay must be over on the server for that.
            const patientId = bed.patientId ?? '';
            // A 'discharge' that has an admission id and does not wait goes on to the summary; a
            // 'release' or a waiting discharge ends here.
            if (opened.name === 'discharge' && admissionId && !waits)
              open({ name: 'summary', admissionId, patientId });
          }}
          onClose={() => open(now => (now?.name === 'summary' ? now : undefined))}
        />
      );
    case 'forceRelease':
    case 'takeBack':
      return <ForceReleaseDialog name={opened.name} bed={bed} reload={reload} onClose={close} />;
    // The bed here is the present one, so its patient may change while the dialog is open. The key
    // then mounts a new dialog, and no state kept for the former patient is carried over.
    case 'patient':
      return (
        <BedPatientDetailsDialog
          key={bed.patientId}
          bed={bed}
          admissionId={bed.admissionId || allocation?.admissionId || ''}
          admittedAt={bed.admittedAt || allocation?.admittedAt}
          reload={reload}
          onClose={close}
        />
      );
    case 'editBed':
      return ward ? <BedFormDialog ward={ward} bed={bed} reload={reload} onClose={close} /> : null;
    case 'deleteBed':
      return (
        <DeleteWardOrBedDialog
          target={{ kind: 'bed', id: bed.id, name: bed.bedNumber, holdsPatients: isHeld(bed) }}
          reload={reload}
          onClose={close}
        />
      );
  }
}
