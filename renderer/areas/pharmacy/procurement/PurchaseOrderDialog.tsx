/*
 * Makes or edits a purchase order in a form dialog. The outer component loads the suppliers and,
 * when editing, the order with its lines; only then does it mount the editor, which builds its
 * starting form once from what was loaded. From there the draft holds all values: each input
 * writes through it, and saving turns the form into a body and either updates or creates. Whether
 * a loaded order is present decides between the two, in the titles and button as well as in the
 * call.
 */
import { ActionIcon, Button, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { IconPlus, IconTrash } from '@tabler/icons-react';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { isSameText } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import type { ActionOptions } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { packName } from '../services/medicineNames';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { StockItem } from '../services/stockCalls';
import { type PurchaseOrder, type Supplier, stockProcurementApi } from '../services/stockProcurementApi';
import type { WantedMedicine } from '../stock/stockTabs';
import { meantFirst } from '../ward-supply/stockResults';
import {
  checkOrder,
  emptyLine,
  type OrderForm,
  type OrderLineForm,
  orderBody,
  orderFormOf,
  orderLinesText,
} from './purchaseOrderRules';

interface PurchaseOrderDialogProps {
  /** To edit; without it a new one is made. */
  order?: PurchaseOrder;
  /** What a new one begins with. */
  wanted?: WantedMedicine;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/** An order to one supplier. Its lines and the suppliers come first: half a list would cut the order. */
export function PurchaseOrderDialog({ order, wanted, reload, onClose }: PurchaseOrderDialogProps) {
  // Both requests run side by side, and if one fails the whole load fails, so the editor never
  // opens with suppliers but no lines. For a new order the second entry is simply undefined, and
  // that undefined is what later tells the editor to create instead of update.
  const needed = useLoaded({
    choice: [idOf(order)],
    load: async signal => {
      const [suppliers, whole] = await Promise.all([
        stockProcurementApi.allSuppliers(signal),
        order && stockProcurementApi.getPurchaseOrder(idOf(order), signal),
      ]);
      // The server doesn't know those that wait on this device.
      return { suppliers: suppliers.filter(each => !each._isLocal), whole };
    },
  });
  // The editor must not mount before the data is there, because it computes its first form only
  // once. Until then a dialog with the same title and size stands in its place and shows the
  // progress or failure of the load.
  if (needed.data) return <Editor {...needed.data} wanted={wanted} reload={reload} onClose={onClose} />;
  return (
    <Dialog title={order ? 'Edit purchase order' : 'New purchase order'} size={860} onClose={onClose}>
      <Loaded from={needed} failed="Could not load suppliers or stock list.">
        {() => null}
      </Loaded>
    </Dialog>
  );
}

/** One entry a medicine: the batches that lie there now don't matter for an order. */
async function findMedicines(search: string): Promise<StockItem[]> {
  // Shorter searches return nothing without asking the server.
  if (search.length < 2) return [];
  const { rows } = await pharmacyService.getAllStock({ page: 1, limit: 100, search });
  // Rows without a drug code are dropped, since the code is the key by which batches are merged
  // below and by which the suggestions are told apart.
  const coded = meantFirst(rows, search).filter(row => row.drugCode);
  // A Map keeps a key where it first stood but holds the value set last. Rows A (batch 1), B, A
  // (batch 2) become A (batch 2), B: the ranking of the first hit stays, while the purchase price
  // offered is that of the last row. The cut to 12 comes after the merge, so it counts medicines
  // and not batches.
  return [...new Map(coded.map(row => [row.drugCode, row])).values()].slice(0, 12);
}

/**
 * The loaded order takes the place of the one the dialog was opened with, which may lack its
 * lines.
 */
interface EditorProps extends Omit<PurchaseOrderDialogProps, 'order'> {
  suppliers: readonly Supplier[];
  whole?: PurchaseOrder;
}

function Editor({ suppliers, whole, wanted, reload, onClose }: EditorProps) {
  // A lazy initial state keeps this one object for the editor's whole life, so later renders don't
  // rebuild the starting form. The wanted medicine names its supplier in words, so the id has to
  // be looked up by name among those loaded. Without a wanted medicine the form comes from the
  // order, or from undefined for a new one.
  const [first] = useState(() => {
    if (!wanted) return orderFormOf(whole);
    const supplier = suppliers.find(each => isSameText(each.name, wanted.supplier));
    return orderFormOf({ supplierId: idOf(supplier), lines: [{ ...wanted }] });
  });
  const draft = useDraft({
    first,
    check: checkOrder,
    // The text returned here is what the user is told afterwards. The number of lines in it is
    // taken from the body that was sent, not from the form.
    save: async (form: OrderForm) => {
      const body = orderBody(form, whole !== undefined);
      const failed = whole
        ? 'Could not save the changes to this purchase order.'
        : 'Could not create the purchase order.';
      try {
        if (whole) await stockProcurementApi.updatePurchaseOrder(idOf(whole), body);
        else await stockProcurementApi.createPurchaseOrder(body);
      } catch (error) {
        // Throwing again is what keeps the save failed; swallowing the error would run on to the
        // success text below.
        throw inOtherWords(error, pharmacyErrorMessage(error, failed));
      }
      const count = body.lines.length;
      return whole
        ? 'Purchase order updated.'
        : `Purchase order created with ${counted(count, 'line')}. If it exceeds the facility approval threshold it will need approving before it can be received.`;
    },
    meanwhile: whole && {
      // Reads the order afresh and puts it through the same conversion as the starting form, so
      // both have the same shape and can be set against each other field by field. A new order has
      // nothing on the server yet and so gets no such check.
      read: async () => orderFormOf(await stockProcurementApi.getPurchaseOrder(idOf(whole))),
      parts: [
        {
          label: 'Supplier',
          fields: ['supplierId'],
          // The order read again may name a supplier who isn't in the list loaded at opening; then
          // there is no name to show, only these words.
          text: ({ supplierId }) =>
            asText(suppliers.find(each => idOf(each) === supplierId)?.name) || 'Another supplier',
        },
        { label: 'Lines', fields: ['lines'], text: orderLinesText },
      ],
    },
    done: text => text,
    reload,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  // Finds the line by its key, not by its position, so an edit still hits the right one after
  // lines were removed. Only the changed line becomes a new object. The number inputs pass their
  // value with ?? and not ||, because a 0 must stay a 0 and not turn into an empty box.
  const setLine = (key: number, changes: Partial<OrderLineForm>) =>
    change({ lines: values.lines.map(line => (line.key === key ? { ...line, ...changes } : line)) });
  const known = suppliers.some(each => idOf(each) === values.supplierId);
  return (
    <FormDialog
      title={whole ? `Edit ${asText(whole.orderNumber) || 'purchase order'}` : 'New purchase order'}
      size={860}
      draft={draft}
      submit={whole ? 'Save order' : 'Create order'}
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <Select
          label="Supplier"
          withAsterisk
          searchable
          openOnFocus={false}
          placeholder="Choose"
          data={[
            ...suppliers.map(each => ({ value: idOf(each), label: asText(each.name) })),
            // Not offered any more, but this order is theirs.
            ...(whole?.supplierId && !known
              ? [{ value: whole.supplierId, label: asText(whole.supplier) }]
              : []),
          ]}
          {...field('supplierId')}
          value={values.supplierId || null}
        />
        <DateInput label="Expected delivery" max="" {...field('expectedDeliveryDate')} />
      </SimpleGrid>
      <div className="po-line po-head" aria-hidden>
        <span>Medicine</span>
        <span>Drug code</span>
        <span>Quantity</span>
        <span>Cost, each</span>
        <span />
      </div>
      {values.lines.map((line, at) => {
        const of = line.medicineName || `line ${at + 1}`;
        return (
          <div className="po-line" key={line.key}>
            <SuggestInput
              ariaLabel={`Medicine of line ${at + 1}`}
              placeholder="Search the stock list"
              value={line.medicineName}
              // Another name may not keep the code of the former medicine.
              onChange={medicineName => setLine(line.key, { medicineName, drugCode: '' })}
              search={findMedicines}
              itemKey={item => asText(item.drugCode)}
              itemName={packName}
              itemSub={item => `${asText(item.drugCode)} · ${asText(item.supplier)}`}
              onPick={item =>
                setLine(line.key, {
                  drugCode: asText(item.drugCode),
                  medicineName: packName(item),
                  unitCost: asNumber(item.purchasePrice) ?? '',
                })
              }
            />
            <TextInput
              aria-label={`Drug code of ${of}`}
              value={line.drugCode}
              onChange={event => setLine(line.key, { drugCode: event.currentTarget.value })}
            />
            <NumberField
              aria-label={`Quantity of ${of}`}
              min={0}
              decimals={0}
              value={line.quantityOrdered}
              onChange={quantity => setLine(line.key, { quantityOrdered: asNumber(quantity) ?? '' })}
            />
            <MoneyInput
              aria-label={`Cost of ${of}, each`}
              value={line.unitCost}
              onChange={unitCost => setLine(line.key, { unitCost })}
            />
            <ActionIcon
              variant="subtle"
              color="gray"
              aria-label={`Remove ${of}`}
              onClick={() => change({ lines: values.lines.filter(each => each !== line) })}
            >
              <IconTrash size={16} />
            </ActionIcon>
          </div>
        );
      })}
      {field('lines').error && (
        <Text data-problem size="sm" c="red.7" mb="xs">
          {field('lines').error}
        </Text>
      )}
      <Button
        variant="subtle"
        size="xs"
        leftSection={<IconPlus size={14} />}
        mb="md"
        onClick={() => change({ lines: [...values.lines, emptyLine()] })}
      >
        Add line
      </Button>
      <Textarea label="Notes" rows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
