/*
 * Asks for a count and a reason, then closes the given shift through the same service call as the
 * cashier's own form. The draft holds the input and does the checking and saving, while the dialog
 * only lays it out.
 */
import { Text, Textarea } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type CashierShift, cashierShiftsService } from '../services/cashierShiftsService';
import { checkDrawer, shiftTime } from './shiftRules';

interface ForceCloseShiftDialogProps {
  shift: CashierShift;
  onClose: () => void;
  onDone?: () => void;
}

/** Closes a drawer that somebody else has left open. */
export function ForceCloseShiftDialog({ shift, onClose, onDone }: ForceCloseShiftDialogProps) {
  const draft = useDraft({
    first: { counted: '' as number | '', notes: '' },
    // `true` demands a reason even when the count matches, so the 0 that stands in for a missing
    // expected amount cannot change the verdict.
    check: form => checkDrawer(form, shift.expectedCash ?? 0, true),
    // The check has already refused blank notes, so a reason is always sent.
    save: ({ counted, notes }) =>
      cashierShiftsService.closeCashierShift(shift.id, Number(counted), notes.trim()),
    done: 'Shift force-closed.',
    failed: 'Failed to close shift.',
    // Closes the dialog before telling the caller, who may then reload its list.
    onDone: () => {
      onClose();
      onDone?.();
    },
  });
  return (
    <FormDialog
      title="Force-close shift"
      sub={`${shift.cashierName} · ${shift.shiftNumber} · open since ${shiftTime(shift.openedAt)}`}
      size={480}
      danger
      draft={draft}
      submit="Force-close"
      cancel="Leave open"
      onClose={onClose}
    >
      {shift.expectedCash !== undefined && (
        <Text size="sm" mb="md">
          {formatMoney(shift.expectedCash)} should be in the drawer.
        </Text>
      )}
      <MoneyInput label="Counted cash" withAsterisk mb="md" data-autofocus {...draft.field('counted')} />
      <Textarea label="Reason" withAsterisk rows={2} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
