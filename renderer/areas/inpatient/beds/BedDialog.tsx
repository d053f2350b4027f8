/*
 * Shows one bed with its state, its facts and the buttons for what may be done with it.
 * `bedActions` makes the list of actions from bed, allocation and rights; the dialog splits it by
 * `danger` and draws each as an ActionButton. The facts about a patient depend on `held`, so a bed
 * that is no longer held shows none of them.
 */
import { Button } from '@mantine/core';
import { formatDateTime12h } from '#core/display/dates';
import { formatMoney } from '#core/display/money';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import type { Bed, BedAllocation } from '../services/bedManagementService';
import { AboutPatient } from '../shared/AboutPatient';
import { awayLabel, bedToneOf, dangersIn, equipmentOf, isHeld, stayLength } from '../shared/bedFacts';
import type { BedRights } from '../shared/useBedRights';
import { bedStatusLabel, bedStreamOf, bedTone, patientCondition } from '../vocabulary';
import { CriticalFinding } from './BedTile';
import { type BedAction, bedActions, type OpenedOfBed } from './bedActions';

interface BedDialogProps {
  bed: Bed;
  allocation: BedAllocation | undefined;
  rights: BedRights;
  open: (name: OpenedOfBed, bed: Bed) => void;
  onClose: () => void;
}

/**
 * Danger is asked first for the variant, so an action marked that way looks the same whatever its
 * name; of the others, 'admit' is the filled one.
 */
const ActionButton = ({ action }: { action: BedAction }) => (
  <Button
    variant={action.danger ? 'light' : action.name === 'admit' ? 'filled' : 'default'}
    color={action.danger ? 'critical' : undefined}
    onClick={action.onClick}
  >
    {action.label}
  </Button>
);

/** One bed with everything that is known of it, and what can be done there. */
export function BedDialog({ bed, allocation, rights, open, onClose }: BedDialogProps) {
  const held = isHeld(bed);
  const tone = bedToneOf(bed);
  // The bed's own time wins; the allocation fills in when that is missing or empty.
  const since = bed.admittedAt || allocation?.admittedAt;
  const actions = bedActions(bed, allocation, rights, open);
  const title = `Bed ${bed.bedNumber}`;
  // A held bed without a patient id gets a plain title. Its patient's name, or 'Unknown Patient',
  // then appears among the facts, so the occupant is shown once and not left out.
  const isKnown = held && Boolean(bed.patientId);
  // In the title the spread lies between `name` and `_id`: the patient record may replace the
  // name, but not the id. The condition badge is left out when `dangersIn` lists something, so
  // that it does not contradict the finding beside it.
  return (
    <Dialog
      title={
        isKnown ? (
          <AboutPatient
            title={title}
            patient={{ name: bed.patientName, ...bed.patient, _id: bed.patientId }}
          />
        ) : (
          title
        )
      }
      sub={bed.wardName}
      onClose={onClose}
      foot={
        <>
          <span className="bw-danger-actions">
            {actions
              .filter(({ danger }) => danger)
              .map(action => (
                <ActionButton key={action.name} action={action} />
              ))}
          </span>
          {actions
            .filter(({ danger }) => !danger)
            .map(action => (
              <ActionButton key={action.name} action={action} />
            ))}
        </>
      }
    >
      <p className="bw-states">
        <Tag color={held ? 'info' : bedTone.color(tone)}>{awayLabel(bed) || bedStatusLabel(bed.status)}</Tag>{' '}
        {/* Whoever judged the patient did not know of what was found since. */}
        {held && <CriticalFinding bed={bed} />}
        {held && bed.patientCondition && dangersIn(bed).length === 0 && (
          <patientCondition.Badge of={bed.patientCondition} />
        )}{' '}
        <SyncPendingBadge item={bed} />
      </p>
      <FactList
        facts={[
          ['Patient', held && !isKnown && (bed.patientName || 'Unknown Patient')],
          ['Admitted', held && since && `${formatDateTime12h(since)} (${stayLength(since)})`],
          ['Expected discharge', held && bed.expectedDischarge?.slice(0, 10)],
          ['Type', inWords(bed.bedType)],
          ['Room', bed.roomNumber],
          ['Stream', bedStreamOf(bed.stream)?.label],
          ['Equipment', [...equipmentOf(bed), ...(bed.equipment ?? [])].join(', ')],
          ['Daily rate', Number(bed.dailyRate) > 0 && formatMoney(bed.dailyRate)],
          ['Notes for the ward', held && bed.patientNotes, true],
          ['Notes on the bed', bed.notes, true],
        ]}
      />
    </Dialog>
  );
}
