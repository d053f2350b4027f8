/*
 * Takes back a recorded dose that was not given, with a reason that has to be typed. The draft
 * sends the reason with the record's id, and the answer says where the stock went. That answer and
 * whether the dose belongs to the plan together make up the closing message.
 */
import { Textarea } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { formatShortDate, givenByText } from '../services/doseStatus';
import { immunizationService } from '../services/immunizationService';
import type { PlannedDose } from '../services/plannedDose';
import { doseName } from './giveRules';
import { isBesidePlan } from './planRows';

interface RemoveEntryDialogProps {
  dose: PlannedDose;
  childName: string;
  onClose: () => void;
  onDone: () => void;
}

/** "Entry removed. The dose is open again and went back into the open vial." */
function removedText(isPlanned: boolean, stock: string): string {
  // A planned dose gets one sentence: "The dose is open again and one unit went back to the
  // pharmacy." With an empty stock text the "and" goes too.
  if (isPlanned) return `Entry removed. The dose is open again${stock && ` and ${stock}`}.`;
  // Here the stock text becomes a sentence of its own. "went back into the open vial" fits after
  // "It"; "one unit went back to the pharmacy" does not, so "It one unit" is replaced by "One
  // unit". Whoever changes that text in the dialog has to change it here as well.
  return stock ? `Entry removed. It ${stock}.`.replace('It one unit', 'One unit') : 'Entry removed.';
}

/** Takes back a dose that was never given. */
export function RemoveEntryDialog({ dose, childName, onClose, onDone }: RemoveEntryDialogProps) {
  // A dose beside the plan has no place to return to, so both the explanation and the closing
  // message leave that part out.
  const isPlanned = !isBesidePlan(dose);
  const draft = useDraft({
    first: { reason: '' },
    // Spaces alone do not count as a reason, and the save trims in the same way.
    check: ({ reason }) => (reason.trim() ? {} : { reason: 'Why is it wrong?' }),
    save: ({ reason }) => immunizationService.voidRecord(dose.immunizationRecordId, reason.trim()),
    // A dose put back into an open vial is named before a unit put back into stock; if neither
    // happened the text is empty, and the message is silent about stock.
    done: ({ returned, restocked }) =>
      removedText(
        isPlanned,
        returned === 'dose'
          ? 'went back into the open vial'
          : restocked
            ? 'one unit went back to the pharmacy'
            : '',
      ),
    failed: 'Could not remove this entry.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const by = givenByText(dose.administeredByName, dose.administeredByRole);
  return (
    <FormDialog
      title="Remove a wrong entry"
      sub={`${childName} · ${doseName(dose)} · given ${formatShortDate(dose.administeredAt)} ${by}`}
      draft={draft}
      submit="Remove entry"
      danger
      onClose={onClose}
    >
      <p>
        Use this only when the dose was <b>not</b> given (wrong child, entered twice). The record is kept,
        marked as entered in error with your name, {isPlanned && 'the dose goes back on the plan, '}and
        pharmacy stock it used is returned.
      </p>
      <Textarea
        label="Why is this entry wrong?"
        withAsterisk
        data-autofocus
        maxLength={1000}
        placeholder="e.g. Recorded on the wrong baby"
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
