/*
 * Checks who lies in a bed before anybody is moved or discharged, then hands over to the dialog
 * that does it. While the check runs, fails or finds the patient gone, OccupantDialog draws a
 * dialog of its own that changes nothing. Once the occupant is confirmed, Going replaces it and
 * chooses by the requested action and by whether there is an emergency visit.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import type { Bed, BedAllocation } from '../services/bedManagementService';
import { AboutPatient } from '../shared/AboutPatient';
import type { InpatientPerson } from '../shared/admissionTypes';
import type { EndedStay } from '../shared/dischargeTypes';
import {
  AdmissionRequestModal,
  AdmitTransferModal,
  DischargeDialog,
  TransferRequestModal,
} from '../shared/inpatientDialogs';
import { findOccupant, type Occupant } from '../shared/occupant';
import { ForceReleaseDialog } from './ForceReleaseDialog';

interface OccupantDialogProps {
  name: 'transfer' | 'requestTransfer' | 'release' | 'discharge';
  bed: Bed;
  allocation: BedAllocation | undefined;
  reload: () => Promise<void>;
  /**
   * Called on the way through DischargeDialog only; the other dialogs get `reload` instead.
   */
  onDischarged: (ended: EndedStay) => void;
  onClose: () => void;
}

const TITLES = {
  transfer: 'Move to another bed',
  requestTransfer: 'Ask for a transfer',
  release: 'Release bed and discharge',
  discharge: 'Discharge patient',
};

/**
 * Moves or discharges somebody out of their bed. The list may be older than the bed: first it is certain that they
 * still lie there, and whether they are a ward's patient or the emergency department's.
 */
export function OccupantDialog(props: OccupantDialogProps) {
  const { name, bed, allocation, reload, onClose } = props;
  // The bed's own admission id comes first, and the allocation's is used where the bed has none or
  // an empty one.
  const known = bed.admissionId || allocation?.admissionId;
  // The answer holds for this bed with this patient, so both ids are named as the choice.
  const found = useLoaded({
    choice: [bed.id, bed.patientId],
    load: async () => {
      const occupant = await findOccupant(bed, known);
      // The patient being gone shows that the bed list is out of date. The reload is not awaited,
      // so the message need not wait for it.
      if (occupant.isGone) void reload();
      return occupant;
    },
  });
  if (found.data && !found.data.isGone) return <Going {...props} occupant={found.data} />;
  // The order counts: fields of bed.patient override the name before them, and `_id` comes last,
  // so the bed's patientId wins. `patient` in Going is built by the same rule.
  const person = { name: bed.patientName, ...bed.patient, _id: bed.patientId };
  return (
    <Dialog
      title={<AboutPatient title={TITLES[name]} patient={person} />}
      sub={[`Bed ${bed.bedNumber}`, bed.wardName].filter(Boolean).join(', ')}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      {found.data?.isGone ? (
        <Alert
          color="warning"
          icon={<IconAlertTriangle size={18} />}
          title={`${bed.patientName || 'The patient'} does not lie in bed ${bed.bedNumber} any more`}
        >
          Nothing was changed. The beds are loaded again: look who lies there now.
        </Alert>
      ) : found.error && !found.loading ? (
        <LoadFailed
          what="Who lies in this bed could not be checked."
          error={found.error}
          onRetry={found.reload}
          busy={found.refreshing}
        />
      ) : (
        <SkeletonRows rows={3} />
      )}
    </Dialog>
  );
}

function Going(props: OccupantDialogProps & { occupant: Occupant }) {
  const { name, bed, allocation, occupant, reload, onDischarged, onClose } = props;
  // The emergency visit decides the path. With one, the patient is typed 'ED', a transfer runs as
  // 'ed-to-ipd' and a request asks for admission. Without one, they are 'IPD', a transfer runs as
  // 'ipd-transfer' and a request asks for another bed.
  const { admissionId, emergencyVisitId, isOver } = occupant;
  const patient: InpatientPerson = {
    name: bed.patientName,
    ...bed.patient,
    type: emergencyVisitId ? 'ED' : 'IPD',
    admissionId,
    bedNumber: bed.bedNumber,
    emergencyVisitId,
    _id: bed.patientId,
    id: bed.patientId,
  };
  if (name === 'transfer')
    return (
      <AdmitTransferModal
        patient={patient}
        mode={emergencyVisitId ? 'ed-to-ipd' : 'ipd-transfer'}
        onClose={onClose}
        onDone={() => void reload()}
      />
    );
  if (name === 'requestTransfer')
    return emergencyVisitId ? (
      <AdmissionRequestModal patient={patient} onClose={onClose} onSuccess={reload} />
    ) : (
      <TransferRequestModal
        patient={patient}
        admissionId={admissionId}
        onClose={onClose}
        onSuccess={reload}
      />
    );
  // The stay is over already, so there is nothing left to discharge and only the bed has to be
  // freed. A release with a running stay goes on to the discharge below.
  if (name === 'release' && isOver)
    return <ForceReleaseDialog name="forceRelease" bed={bed} reload={reload} onClose={onClose} />;
  // Serves 'release' and 'discharge'. Only a release adds the allocation and bed ids, as spreading
  // false adds nothing, and only a discharge counts as clinical.
  return (
    <DischargeDialog
      stay={{
        patient,
        patientId: bed.patientId ?? '',
        type: emergencyVisitId ? 'ED' : undefined,
        admissionId,
        bedNumber: bed.bedNumber,
        emergencyVisitId,
        ...(name === 'release' && { allocationId: allocation?.id, bedId: bed.id }),
        place: [`Bed ${bed.bedNumber}`, bed.wardName].filter(Boolean).join(', '),
      }}
      isClinical={name === 'discharge'}
      asksOutcome
      onDischarged={onDischarged}
      onClose={onClose}
    />
  );
}
