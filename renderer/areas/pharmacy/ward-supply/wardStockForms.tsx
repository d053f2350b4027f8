/*
 * Sets up one shared form, `WardLinesForm`, for three jobs: a requisition, a stock list and a
 * stock count of a ward. Each dialog hands over its words, its first values and a `send` that
 * turns the form's lines into the fields of its own service call. The quantity of a line becomes
 * `quantityRequested`, `parLevel` or `countedQuantity` that way. The stock list alone can start
 * from a record, and for a saved one it also tells the form how to read the present state again.
 */
import { useState } from 'react';
import { pharmacyService } from '../services/pharmacyService';
import type { WardRecord } from '../services/wardSupplyCalls';
import {
  emptyWardForm,
  medicineOf,
  type WardFormProps,
  WardLinesForm,
  type WardStockForm,
} from './WardLinesForm';
import { blankLine, linesOfList, wardLinesText } from './wardSupplyRules';

/** The pharmacy writes down what a ward has asked for by telephone. */
export function NewRequisitionModal(props: WardFormProps) {
  // The function runs at the first render only, so `first` stays the same object however often the
  // dialog is drawn.
  const [first] = useState(emptyWardForm);
  return (
    <WardLinesForm
      {...props}
      title="New requisition"
      submit="Submit requisition"
      done="Requisition submitted"
      layout="request"
      none="Add at least one item."
      first={first}
      send={({ wardId, lines }) =>
        pharmacyService.createWardRequisition({
          wardId,
          wardName: props.wards?.find(ward => ward.id === wardId)?.name,
          items: lines.map(line => ({ ...medicineOf(line), quantityRequested: Number(line.quantity) })),
        })
      }
    />
  );
}

/**
 * Without a record this is a form with no ward and no lines. The lines of a record get the keys
 * -1, -2 and so on by position, so two readings of an unchanged list give equal forms.
 */
const listFormOf = (record?: WardRecord): WardStockForm => ({
  wardId: record?.wardId ?? '',
  lines: linesOfList(record?.items ?? []),
  requisitionId: '',
});

interface WardStockListModalProps extends WardFormProps {
  /** The list to edit; without it a new one is made. */
  record?: WardRecord;
}

/** What a ward should hold of each medicine, and when it has to be filled up. */
export function WardStockListModal({ record, ...props }: WardStockListModalProps) {
  // A record without an id still fills the form, but it is titled and saved as a new list.
  const isKnown = Boolean(record?.id);
  // A new list gets an empty line after those of the record; the later spread replaces `lines`. A
  // saved list gets none, so that its first values equal what `read` gives while nobody has
  // changed it.
  const [first] = useState<WardStockForm>(() => ({
    ...listFormOf(record),
    ...(!isKnown && { lines: [...linesOfList(record?.items ?? []), blankLine()] }),
  }));
  return (
    <WardLinesForm
      {...props}
      title={isKnown ? 'Edit stock list' : 'New stock list'}
      submit="Save stock list"
      done="Stock list saved"
      note="The par level is what the ward should hold; at the reorder point it should be restocked."
      layout="list"
      none="Add at least one item."
      first={first}
      meanwhile={
        record && isKnown
          ? {
              read: async () => {
                const { rows } = await pharmacyService.getWardStockLists({
                  wardId: record.wardId,
                  limit: 100,
                });
                // The service is asked by ward, not by list, so this one is picked out by its id.
                // If it isn't among the rows the answer is undefined, not an empty form.
                const now = rows.find(({ id }) => id === record.id);
                return now && listFormOf(now);
              },
              parts: [
                {
                  label: 'Ward',
                  fields: ['wardId'],
                  // The form holds only the id of the ward; the name comes from the wards handed
                  // in, with a general wording where the id isn't among them.
                  text: ({ wardId }) => props.wards?.find(ward => ward.id === wardId)?.name ?? 'Another ward',
                },
                { label: 'Items', fields: ['lines'], text: ({ lines }) => wardLinesText(lines) },
              ],
            }
          : undefined
      }
      send={({ wardId, lines }) => {
        // `Number('')` is 0, so a reorder point left empty is sent as 0.
        const items = lines.map(line => ({
          ...medicineOf(line),
          parLevel: Number(line.quantity),
          reorderPoint: Number(line.reorderPoint),
        }));
        return record?.id
          ? pharmacyService.updateWardStockList(record.id, { wardId, items })
          : pharmacyService.createWardStockList({ wardId, items });
      }}
    />
  );
}

/**
 * Nothing about expected quantities is handed to the form here, which keeps the count as blind as
 * its note says.
 */
export function WardStockCountModal(props: WardFormProps) {
  const [first] = useState(emptyWardForm);
  return (
    <WardLinesForm
      {...props}
      title="New ward stock count"
      submit="Submit count"
      done="Count submitted. What differs is shown with it."
      note="Enter only what is physically counted. Expected quantities are hidden to keep the count blind — variances are reported after submission."
      layout="count"
      none="Add at least one counted item."
      first={first}
      send={({ wardId, lines }) =>
        pharmacyService.createWardStockCount({
          wardId,
          items: lines.map(line => ({ ...medicineOf(line), countedQuantity: Number(line.quantity) })),
        })
      }
    />
  );
}
