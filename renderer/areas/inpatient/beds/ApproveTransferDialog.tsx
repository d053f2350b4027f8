import { Button, Text, UnstyledButton } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { isRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import {
  type Bed,
  bedManagementService,
  type InpatientTransfer,
  type Ward,
} from '../services/bedManagementService';
import { AboutPatient } from '../shared/AboutPatient';
import { equipmentOf, isFree } from '../shared/bedFacts';
import { bedRequirementMatch, viewTransfer } from './transferRules';

interface ApproveTransferDialogProps {
  transfer: InpatientTransfer;
  wards: readonly Ward[];
  onApproved: () => void;
  onClose: () => void;
}

/** Grants a wish for a bed by choosing the bed: those that fit best come first. */
export function ApproveTransferDialog({ transfer, wards, onApproved, onClose }: ApproveTransferDialogProps) {
  const view = viewTransfer(transfer, wards);
  const ward = view.to.ward === '—' ? 'Target Ward' : view.to.ward;
  const { requirements } = view;
  const [bed, choose] = useState<Bed>();
  const beds = useLoaded({
    choice: [view.to.wardId],
    load: signal => bedManagementService.getBedTiles(view.to.wardId, {}, signal),
    every: 30_000,
  });
  const free = useMemo(() => {
    const rated = (beds.data ?? [])
      .filter(isFree)
      .map(each => ({ bed: each, match: bedRequirementMatch(each, requirements) }));
    return requirements.length > 0 ? rated.toSorted((a, b) => b.match - a.match) : rated;
  }, [beds.data, requirements]);
  // Somebody may have taken it since it was chosen.
  const chosen = free.find(each => each.bed.id === bed?.id)?.bed;

  const approve = useAction(
    async () => {
      if (!chosen) throw new Error('Please select a bed');
      return bedManagementService.approveTransfer(transfer.id, chosen.id);
    },
    {
      done: `${view.patientName} gets bed ${chosen?.bedNumber} in ${ward}`,
      failed: 'Failed to approve transfer',
      onDone: () => {
        onApproved();
        onClose();
      },
      onFailed: () => void beds.reload(),
    },
  );
  const patient = isRecord(transfer.patient) ? transfer.patient : {};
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
            {chosen ? `Selected: ${chosen.bedNumber}` : 'No bed selected'}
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
                {free.length} available bed{free.length === 1 ? '' : 's'} in {ward}
                {requirements.length > 0 && ' (sorted by equipment match)'}
              </Text>
              <div className="bw-choices">
                {free.map(({ bed: each, match }) => (
                  <UnstyledButton
                    key={each.id}
                    className="bw-choice"
                    aria-pressed={each.id === chosen?.id}
                    onClick={() => choose(each)}
                  >
                    <b>{each.bedNumber}</b>
                    {match > 0 && (
                      <Tag color="good" title={`Meets ${match} of ${requirements.length}`}>
                        {match}
                      </Tag>
                    )}
                    {each.id === chosen?.id && <IconCheck size={16} aria-hidden />}
                    <span className="bw-detail">
                      {[
                        each.roomNumber && `Room ${each.roomNumber}`,
                        each.bedType !== 'standard' && each.bedType.toUpperCase(),
                        ...equipmentOf(each),
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </span>
                  </UnstyledButton>
                ))}
              </div>
            </>
          )
        }
      </Loaded>
    </Dialog>
  );
}
