/*
 * Collects the goods to order and sends them as a requisition. The outer component loads a
 * suggestion and shows a placeholder meanwhile; the inner one then starts its draft from those
 * lines. On saving, the lines are cleaned, turned back into the service's shape and sent, and the
 * number that comes back goes into the message and to the caller.
 */
import { Alert, TextInput } from '@mantine/core';
import { looksLikeEmail } from '#core/kit/words';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { LineItemsEditor } from '#ui/inputs/LineItemsEditor';
import { cleanLineItems, type LineItem } from '#ui/inputs/lineItems';
import type { CateringStockItem, RequisitionLine } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';

interface RaiseRequisitionDialogProps {
  items: readonly CateringStockItem[];
  onClose: () => void;
  /**
   * Receives the requisition's number, or "FF3" when the service gave none.
   */
  onDone: (number: string) => void;
}

/**
 * The editor calls the item's id partId, and saving maps it back. A missing quantity becomes an
 * empty field, while a 0 stays 0.
 */
const asLine = ({ itemId, name, unit, quantity }: RequisitionLine): LineItem => ({
  name,
  unit,
  qty: quantity ?? '',
  partId: itemId,
});

/** Asks Accounts for goods; what is low stands there already. */
export function RaiseRequisitionDialog(props: RaiseRequisitionDialogProps) {
  // Without a suggestion the list begins empty: nobody has to wait for it.
  const suggested = useLoaded({
    // A failure ends as an empty list and not as an error. An empty list is truthy, so the check
    // below lets the form through.
    load: signal => cateringService.suggestedRequisition(signal).catch(() => []),
  });
  if (!suggested.data)
    return (
      <Dialog title="Raise requisition to Accounts" size={760} onClose={props.onClose}>
        <SkeletonRows />
      </Dialog>
    );
  return <Requisition {...props} first={suggested.data.map(asLine)} />;
}

/**
 * A component of its own, so that its draft is first created when the suggested lines are known.
 */
function Requisition({ items, first, onClose, onDone }: RaiseRequisitionDialogProps & { first: LineItem[] }) {
  const { settings } = useKitchen();
  const draft = useDraft({
    first: { lines: first, neededBy: '', sendTo: settings.emails.accounts, note: '' },
    // A rule that holds spreads false, which adds no key, so a draft in order gives an empty
    // object. An empty address passes; only a filled one has to look like an email address.
    check: ({ lines, sendTo }) => ({
      ...(cleanLineItems(lines).length === 0 && { lines: 'Add at least one item with a quantity.' }),
      ...(sendTo.trim() && !looksLikeEmail(sendTo.trim()) && { sendTo: 'This is not an email address.' }),
    }),
    save: async ({ lines, neededBy, sendTo, note }) => {
      // Cleaned the same way as in the check, so what is sent is what was counted there.
      const wanted = cleanLineItems(lines).map(({ partId, name, unit, qty }) => ({
        itemId: partId,
        name,
        unit,
        quantity: qty,
      }));
      const body = { form: 'FF3', items: wanted, neededBy, sendTo: sendTo.trim(), note: note.trim() };
      const { number } = await cateringService.raiseRequisition(body);
      // The message needs something to name, so without a number it reads "FF3 sent to Accounts."
      return number || 'FF3';
    },
    done: number => `${number} sent to Accounts.`,
    onDone,
  });
  return (
    <FormDialog
      title="Raise requisition to Accounts"
      size={760}
      draft={draft}
      submit="Send to Accounts"
      onClose={onClose}
    >
      <LineItemsEditor
        lines={draft.values.lines}
        onChange={lines => draft.change({ lines })}
        items={items.map(({ _id, name, unit }) => ({ id: _id, name, unit }))}
        onlyItems
        prices={false}
        empty={
          items.some(({ low }) => low)
            ? 'What is low is on order already. Add what you need.'
            : 'No items below their reorder level. Add what you need.'
        }
        error={draft.field('lines').error as string | undefined}
      />
      <div className="ml-two ml-fields">
        <DateInput label="Needed by" max="" {...draft.field('neededBy')} />
        <TextInput label="Send to" type="email" placeholder="Accounts email" {...draft.field('sendTo')} />
      </div>
      <div className="ml-fields">
        <TextInput label="Note for Accounts" placeholder="Optional" {...draft.field('note')} />
        <Alert color="info">
          {first.length > 0 && 'Items below their reorder level were added for you. '}Velto sends the FF3
          order request with the FF4 General Expense form attached to Accounts as one PDF, and keeps a copy
          under Requisitions.
        </Alert>
      </div>
    </FormDialog>
  );
}
