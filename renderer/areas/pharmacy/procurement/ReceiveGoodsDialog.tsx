/*
 * Records goods that have arrived, either against a purchase order or without one. Both entrances
 * end in the same form; with an order it is mounted only after the order's lines are loaded,
 * without one it starts empty and lines are added through a stock search. Typing is kept under a
 * name made from the order, and a later opening starts from it. Saving first runs the arrival
 * check, then sends the body; if the order has changed meanwhile, the form takes in the new
 * received amounts and the save still fails, so the user decides again.
 */
import { Button, Checkbox, CloseButton, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { isChangedMeanwhile } from '#core/http/decisions';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import type { ActionOptions } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnclear } from '#ui/data/useUnclear';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { type PurchaseOrder, stockProcurementApi } from '../services/stockProcurementApi';
import { StockMedicineSearch } from '../ward-supply/StockMedicineSearch';
import type { StockResult } from '../ward-supply/stockResults';
import {
  anotherBatch,
  beyondOrder,
  checkReceipt,
  type GoodsReceiptLine,
  keptReceipt,
  onShelfOf,
  orderTitle,
  type ReceiptForm,
  receiptBody,
  receiptLineOf,
  receivedText,
  withReceived,
  wrongBoxes,
} from './purchaseOrderRules';
import { useArrivalCheck } from './useArrivalCheck';

interface ReceiveGoodsDialogProps {
  order: PurchaseOrder;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/** What nobody has ordered here: a donation, or what the area store sends by itself. */
export const ReceiveUnorderedDialog = ({ onClose }: { onClose: () => void }) => <Receipt onClose={onClose} />;

/** What came of an order, batch by batch. */
export function ReceiveGoodsDialog({ order, reload, onClose }: ReceiveGoodsDialogProps) {
  // The order passed in serves only for the id and the title; lines and amounts received so far
  // are read anew at each opening.
  const whole = useLoaded({
    choice: [idOf(order)],
    load: signal => stockProcurementApi.getPurchaseOrder(idOf(order), signal),
  });
  // The form builds its starting lines once, when it mounts. Mounted before the data it would stay
  // without the order's lines.
  if (whole.data) return <Receipt order={whole.data} reload={reload} onClose={onClose} />;
  return (
    <Dialog title="Receive goods" sub={orderTitle(order)} size={860} onClose={onClose}>
      <Loaded from={whole} failed="Could not load the order lines to receive against.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}

/**
 * A missing order means an unordered receipt: medicines can then be searched and lines removed,
 * which an order's lines don't allow.
 */
interface ReceiptProps {
  order?: PurchaseOrder;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

function Receipt({ order, reload, onClose }: ReceiptProps) {
  // Each order has its own place, so what was typed for one never turns up in another. Receipts
  // without an order share a single one.
  const place = `goods receipt ${idOf(order)}`;
  // Read only once, because the same place is written to further down while the user types. Kept
  // fields win over fresh ones, and a field the kept form lacks is filled from the fresh one. The
  // second entry remembers that there was something kept.
  const [[first, isKept]] = useState((): [ReceiptForm, boolean] => {
    const fresh = { lines: (order?.lines ?? []).map(receiptLineOf), notes: '' };
    const kept = keptTyping<ReceiptForm>(place);
    return [kept ? keptReceipt({ ...fresh, ...kept }) : fresh, kept !== undefined];
  });
  const unclear = useUnclear();
  const checkArrival = useArrivalCheck();
  const draft = useDraft({
    first,
    check: checkReceipt,
    // The check is awaited before anything is sent, so if it throws, nothing is recorded.
    save: async (form: ReceiptForm) => {
      await checkArrival(onShelfOf(form), beyondOrder(form));
      // An empty order id stands for a receipt without an order. Beside the body go only those
      // form lines that belong to an order line.
      const body = receiptBody(order ? idOf(order) : '', form);
      await stockProcurementApi
        .receiveGoods(
          body,
          form.lines.filter(({ poLineId }) => poLineId),
        )
        .catch(async (error: unknown) => {
          // Pressed again, it is asked about as a second delivery.
          if (order && isChangedMeanwhile(error))
            change(
              withReceived(form, await stockProcurementApi.getPurchaseOrder(idOf(order)).catch(() => order)),
            );
          // Reached after every failure, also once the amounts were refreshed, so the success text
          // below is never returned for a failed call. If reading the order again fails too, the
          // refresh falls back on the order from opening and this first error is still the one
          // reported.
          throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not record the goods receipt.'));
        });
      return receivedText(body);
    },
    done: text => text,
    onFailed: unclear.onFailed,
    reload,
    onDone: onClose,
  });
  // The save above already uses change, though it is declared only here; that works because save
  // runs after this render has finished.
  const { values, field, change } = draft;
  // Comparing alone isn't enough: a form restored from kept typing is itself the starting form, so
  // the two would be equal and the typing would pass for untouched. The comparison goes by
  // content, since each change makes new objects.
  const isTyped = isKept || JSON.stringify(values) !== JSON.stringify(first);
  useKeptTyping(place, isTyped ? values : undefined, draft);
  // Lines are found by key, so every line needs one of its own, also a further batch of the same
  // medicine; with a shared key an edit would alter both.
  const setLine = (key: number, changes: Partial<GoodsReceiptLine>) =>
    change({ lines: values.lines.map(line => (line.key === key ? { ...line, ...changes } : line)) });
  // The unit price of the picked stock entry becomes the cost the new line starts with, which can
  // still be changed.
  const add = ({ drugCode, medicineName, unitPrice }: StockResult) =>
    change({ lines: [...values.lines, receiptLineOf({ drugCode, medicineName, unitCost: unitPrice })] });
  // Puts the new batch right below the line it came from: from A and B, another batch of A gives
  // A, the new one, B.
  const addBatch = (line: GoodsReceiptLine) =>
    change({ lines: values.lines.flatMap(each => (each === line ? [each, anotherBatch(each)] : [each])) });
  const { error } = field('lines');
  // Built once and drawn in one of two places: at the top when there are no lines, otherwise
  // inside the first line with a wrong box.
  const problem = error && (
    <Text data-problem size="sm" c="red.7" mt={6} mb="sm">
      {error}
    </Text>
  );
  // While the lines have no error, no box is marked, so a form just opened isn't red all over.
  const wrong = (line: GoodsReceiptLine) => (error ? wrongBoxes(values, line) : []);
  // If the second and third line are wrong, the boxes of both are marked but the text stands only
  // under the second.
  const firstWrong = values.lines.find(line => wrong(line).length > 0);
  return (
    <FormDialog
      title={order ? `Receive goods: ${asText(order.orderNumber)}` : 'Receive goods without an order'}
      sub={asText(order?.supplier)}
      size={860}
      draft={draft}
      submit="Record receipt"
      onClose={onClose}
    >
      {!order && (
        <StockMedicineSearch
          withoutBatch
          label="Add what has come"
          mb="sm"
          value={null}
          onChange={picked => picked && add(picked)}
        />
      )}
      {values.lines.length === 0 && problem}
      {values.lines.map(line => (
        <fieldset className="ps-entry" key={line.key} aria-label={line.medicineName}>
          <div className="ps-entry-head">
            <b>{line.medicineName}</b>
            <span>
              {order &&
                `${line.received.toLocaleString('en')} of ${line.ordered.toLocaleString('en')} received before `}
              <Button variant="subtle" size="compact-xs" onClick={() => addBatch(line)}>
                Another batch
              </Button>
              {!order && (
                <CloseButton
                  size="sm"
                  aria-label={`Remove ${line.medicineName}`}
                  onClick={() => change({ lines: values.lines.filter(each => each !== line) })}
                />
              )}
            </span>
          </div>
          <SimpleGrid cols={{ base: 2, xs: 4 }} spacing="sm">
            <NumberField
              label="Received now"
              error={wrong(line).includes('quantityReceived')}
              min={0}
              decimals={0}
              value={line.quantityReceived}
              onChange={quantity => setLine(line.key, { quantityReceived: asNumber(quantity) ?? '' })}
            />
            <TextInput
              label="Batch number"
              error={wrong(line).includes('batchNumber')}
              value={line.batchNumber}
              onChange={event => setLine(line.key, { batchNumber: event.currentTarget.value })}
            />
            <DateInput
              label="Expiry date"
              error={wrong(line).includes('expiryDate')}
              max=""
              value={line.expiryDate}
              onChange={event => setLine(line.key, { expiryDate: event.target.value })}
            />
            <MoneyInput
              label="Cost, each"
              value={line.costPrice}
              onChange={costPrice => setLine(line.key, { costPrice })}
            />
          </SimpleGrid>
          {line === firstWrong && problem}
          <div className="po-damage">
            <Checkbox
              label="Damaged: logged, not added to stock"
              checked={line.damaged}
              onChange={event => setLine(line.key, { damaged: event.currentTarget.checked })}
            />
            {line.damaged && (
              <TextInput
                aria-label={`What is wrong with ${line.medicineName}`}
                placeholder="What is wrong with it"
                size="xs"
                value={line.damageNotes}
                onChange={event => setLine(line.key, { damageNotes: event.currentTarget.value })}
              />
            )}
          </div>
        </fieldset>
      ))}
      <Textarea
        label="Notes on this delivery"
        placeholder={order ? undefined : 'Who sent it'}
        rows={2}
        mb="md"
        {...field('notes')}
      />
      {unclear.hint}
    </FormDialog>
  );
}
