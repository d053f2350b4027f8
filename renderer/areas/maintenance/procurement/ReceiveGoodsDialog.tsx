/*
 * Records a delivery against a purchase. Only lines still short are listed; the amounts entered
 * are kept by line id in the draft, checked against what is missing, and sent together with the
 * delivery note. A single problem text serves the whole table.
 */
import { Button, TextInput } from '@mantine/core';
import type { ActionOptions } from '#ui/data/useAction';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import '../maintenance.css';

interface ReceiveGoodsDialogProps {
  purchase: ProcurementRequest;
  reload?: ActionOptions<unknown>['reload'];
  onClose: () => void;
}

/** What has come now, line by line; it is added to what came before. */
export function ReceiveGoodsDialog({ purchase, reload, onClose }: ReceiveGoodsDialogProps) {
  // Lines fully received drop out here, and the check, the save, the table and the button all work
  // from this list.
  const missing = purchase.lines.filter(({ qty, received }) => received < qty);
  const draft = useDraft({
    first: { came: {} as Record<string, number | ''>, note: '' },
    check: ({ came }) => {
      // An empty field counts as 0. With 10 ordered and 4 received, 6 may come: 7 is refused with
      // "only 6 are missing". Only the first such line is named.
      const tooMany = missing.find(({ id, qty, received }) => Number(came[id] || 0) > qty - received);
      if (tooMany) return { came: `Of ${tooMany.name}, only ${tooMany.qty - tooMany.received} are missing.` };
      // Zeros and empty fields do not count as an arrival, so a delivery of nothing cannot be
      // recorded.
      return Object.values(came).some(Boolean) ? {} : { came: 'Enter what has arrived.' };
    },
    // Sends just the lines with an amount, each with what came now and not the new sum: 4 before
    // and 6 now sends 6.
    save: ({ came, note }) =>
      maintenanceService.receiveGoods(
        purchase,
        missing.flatMap(({ id }) => (came[id] ? { id, received: Number(came[id]) } : [])),
        note,
      ),
    done: `Goods of ${purchase.number} recorded`,
    reload,
    onDone: onClose,
  });
  const { came } = draft.values;
  const problem = draft.field('came').error as string | undefined;
  // Typing in one field copies the other amounts along, as `came` is replaced as a whole.
  // "Everything has come" overwrites all entries with the amounts still missing; nothing is sent
  // until the form is submitted.
  return (
    <FormDialog
      title="Goods received"
      sub={[purchase.number, purchase.supplierName].filter(Boolean).join(' · ')}
      size={620}
      draft={draft}
      submit="Record goods received"
      onClose={onClose}
    >
      <table className="mt-lines">
        <thead>
          <tr>
            <th>Item</th>
            <th>Ordered</th>
            <th>Came before</th>
            <th>Comes now</th>
          </tr>
        </thead>
        <tbody>
          {missing.map(({ id, name, qty, unit, received }) => (
            <tr key={id}>
              <td>{name}</td>
              <td>
                {qty} {unit}
              </td>
              <td>{received}</td>
              <td>
                <NumberField
                  w={90}
                  min={0}
                  max={qty - received}
                  aria-label={`${name}, comes now`}
                  value={came[id] ?? ''}
                  onChange={value => draft.change({ came: { ...came, [id]: value } })}
                />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      {problem && (
        <p role="alert" className="mt-problem" data-problem>
          {problem}
        </p>
      )}
      <Button
        variant="subtle"
        size="compact-sm"
        onClick={() =>
          draft.change({
            came: Object.fromEntries(missing.map(({ id, qty, received }) => [id, qty - received])),
          })
        }
      >
        Everything has come
      </Button>
      <TextInput label="Delivery note" mt="sm" {...draft.field('note')} />
    </FormDialog>
  );
}
