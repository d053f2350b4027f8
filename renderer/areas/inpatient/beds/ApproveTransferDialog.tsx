/*
 * Answers a transfer request by giving it a free bed in the target ward. The beds of that ward are
 * loaded again every 30 seconds, reduced to the free ones and compared with the equipment asked
 * for; the picked id is looked up in that list on each render. Approving sends the transfer with
 * the id of the bed, then tells the parent and closes. A failure leaves the dialog open and loads
 * the beds anew.
 */
import { Alert, Button, Text } from '@mantine/core';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { isRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { BedCards } from '#ui/clinical/BedPicker';
import { bedOptionOf } from '#ui/clinical/bedChoice';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { patientDeath } from '#ui/people/patientIdentity';
import { bedManagementService, type InpatientTransfer, type Ward } from '../services/bedManagementService';
import { AboutPatient } from '../shared/AboutPatient';
import { isFree } from '../shared/bedFacts';
import { WardGenderNote } from '../shared/WardGenderNote';
import { bedRequirementMatch, missingAt, viewTransfer } from './transferRules';

interface ApproveTransferDialogProps {
  transfer: InpatientTransfer;
  wards: readonly Ward[];
  onApproved: () => void;
  onClose: () => void;
}

/** Grants a wish for a bed by choosing the bed: those that fit best come first. */
export function ApproveTransferDialog({ transfer, wards, onApproved, onClose }: ApproveTransferDialogProps) {
  const view = viewTransfer(transfer, wards);
  // When `patient` is not a record, an empty object takes its place, so that the spread and the
  // checks below still work.
  const patient = isRecord(transfer.patient) ? transfer.patient : {};
  // A dash in place of the ward's name would read badly in the sentences of this dialog, so
  // general words replace it.
  const ward = view.to.ward === '—' ? 'Target Ward' : view.to.ward;
  const { requirements } = view;
  const [bedId, choose] = useState('');
  const beds = useLoaded({
    choice: [view.to.wardId],
    load: signal => bedManagementService.getBedTiles(view.to.wardId, {}, signal),
    every: 30_000,
  });
  // Besides what a card shows, each option carries how well the bed meets the requirements and
  // what it is without; `missing` feeds the warning under the cards.
  const free = useMemo(
    () =>
      (beds.data ?? []).filter(isFree).map(each => ({
        ...bedOptionOf({ ...each }),
        meets: bedRequirementMatch(each, requirements),
        missing: missingAt(each, requirements),
      })),
    [beds.data, requirements],
  );
  // Somebody may have taken it since it was chosen.
  const chosen = free.find(({ id }) => id === bedId);

  const approve = useAction(
    async () => {
      // A refresh may drop the bed between choosing and approving. This also tells TypeScript that
      // `chosen` is set further down.
      if (!chosen) throw new Error('Please select a bed');
      // Checked before the server is asked, so that no bed is assigned from here to somebody
      // recorded as dead.
      if (patientDeath(patient))
        throw new Error(`${view.patientName} is recorded as deceased. Reject this request.`);
      const { patientId } = transfer;
      return bedManagementService.approveTransfer(transfer, chosen.id, {
        patientId,
        patientName: view.patientName,
      });
    },
    {
      done: `${view.patientName} gets bed ${chosen?.number} in ${ward}`,
      failed: 'Failed to approve transfer',
      onDone: () => {
        onApproved();
        onClose();
      },
      // If the bed was taken meanwhile, the new list is without it: `chosen` becomes undefined and
      // the approve button is disabled until another bed is picked.
      onFailed: () => void beds.reload(),
    },
  );
  // In the title `name` comes before the spread and `_id` after it: a name in the patient record
  // wins over that of the transfer, but the id is that of the transfer in either case.
  return (
    <Dialog
      title={
        <AboutPatient
          title="Approve Transfer — Assign Bed"
          patient={{ name: view.patientName, ...patient, _id: transfer.patientId }}
        />
      }
      sub={
        <>
          {view.patientName} → <b>{ward}</b>
        </>
      }
      size={680}
      onClose={onClose}
      busy={approve.busy}
      foot={
        <>
          <Text size="sm" mr="auto">
            {chosen ? `Selected: ${chosen.number}` : 'No bed selected'}
          </Text>
          <Button variant="default" onClick={onClose} disabled={approve.busy}>
            Cancel
          </Button>
          <Button onClick={() => approve.run()} disabled={!chosen || approve.busy}>
            {approve.busy ? 'Approving...' : 'Approve & Assign Bed'}
          </Button>
        </>
      }
    >
      <ActionError of={approve} />
      <WardGenderNote ward={wards.find(({ id }) => id === view.to.wardId)} patient={patient} />
      {requirements.length > 0 && (
        <Text size="sm" mb="sm">
          Doctor requested:{' '}
          {requirements.map(need => (
            <Tag key={need}>{need}</Tag>
          ))}
        </Text>
      )}
      <Loaded from={beds} failed="Failed to load beds">
        {() =>
          free.length === 0 ? (
            <Text ta="center" py="lg">
              <b>No available beds in {ward}</b>
              <br />
              All beds are currently occupied, reserved, or under maintenance.
            </Text>
          ) : (
            <>
              <Text size="sm" c="dimmed" mb="xs">
                {counted(free.length, 'available bed')} in {ward}
                {requirements.length > 0 && ' (sorted by equipment match)'}
              </Text>
              <BedCards label="Available beds" beds={free} value={chosen?.id ?? ''} onChange={choose} />
              {chosen && chosen.missing.length > 0 && (
                <Alert color="warning" mt="sm" role="status">
                  Bed {chosen.number} is without: <b>{chosen.missing.join(', ')}</b>
                </Alert>
              )}
            </>
          )
        }
      </Loaded>
    </Dialog>
  );
}
