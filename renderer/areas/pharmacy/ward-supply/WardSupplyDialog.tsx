/*
 * Shows what one ward has requested from the pharmacy and what it has sent back, and opens the
 * forms for a new request or return. Both registers live here for as long as the dialog does, and
 * `list` decides which of them is drawn. A clicked row opens in a dialog of its own, and a form
 * that succeeds reloads the register it belongs to.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Register } from '#ui/table/Register';
import { useRegister } from '#ui/table/useRegister';
import { pharmacyService } from '../services/pharmacyService';
import type { SuppliedWard, WardRecord } from '../services/wardSupplyCalls';
import { RequestWardSupplyModal } from './RequestWardSupplyModal';
import { ReturnStockToPharmacyModal } from './ReturnStockToPharmacyModal';
import { WARD_COLUMNS, WardRecordDialog } from './WardRecordDialog';
import { WardRequisitionDetailsModal } from './WardRequisitionDetailsModal';
import { wardColumns } from './wardColumns';
import { markTwins } from './wardSupplyRules';

const LISTS = [
  { value: 'requests', label: 'Requests' },
  { value: 'returns', label: 'Returns' },
] as const;

interface WardSupplyDialogProps {
  ward: SuppliedWard;
  /** Every ward that somebody may ask for. */
  wardData: readonly SuppliedWard[];
  onClose: () => void;
}

export function WardSupplyDialog({ ward, wardData, onClose }: WardSupplyDialogProps) {
  const [list, setList] = useState<(typeof LISTS)[number]['value']>('requests');
  // Does not depend on the list: a return can be started while the requests are shown, and the
  // other way round.
  const [form, openForm] = useState<'request' | 'return'>();
  // Holds a request or a return without saying which; the dialog that draws it is chosen by
  // `list`.
  const [shown, show] = useState<WardRecord>();
  // Gives the columns of each kind of record, of which two sets are used here. The memo holds only
  // while the caller passes the same wardData array.
  const columns = useMemo(() => wardColumns(wardData), [wardData]);
  // The loader closes over the ward's id, and `choice` names that id to the register as well.
  const requests = useRegister({
    choice: [ward.id],
    // wardId comes after the spread so that this ward wins; placed before it, a wardId in the
    // query would replace it.
    load: (query, signal) => pharmacyService.getWardRequisitions({ ...query, wardId: ward.id }, signal),
    size: 8,
    ordered: true,
    changes: ['ward-requisitions'],
  });
  // Unlike the requests, which are the list shown at first, this register has a `when` that holds
  // only while the returns are chosen.
  const returns = useRegister({
    choice: [ward.id],
    // The twins are looked for among the returns of this one page, which is asked for with a size
    // of 8.
    load: async (query, signal) =>
      markTwins(await pharmacyService.getWardReturns({ ...query, wardId: ward.id }, signal)),
    size: 8,
    ordered: true,
    changes: ['ward-returns'],
    when: list === 'returns',
  });
  const closeForm = () => openForm(undefined);
  // Goes to both forms. This onClose puts away just the form, whereas the dialog's own onClose
  // prop ends the whole dialog.
  const common = { wardData, preselectedWardId: ward.id, onClose: closeForm };
  // Forms and record dialogs stand beside the main dialog and not inside it, so closing one leaves
  // the list as it was. `void` drops the promise of the reload: onSuccess returns at once, and the
  // form does not wait for the fresh rows.
  return (
    <>
      <Dialog
        title="Pharmacy supply"
        sub={ward.name}
        size={920}
        onClose={onClose}
        foot={
          <>
            <Button variant="default" onClick={() => openForm('return')}>
              Return stock
            </Button>
            <Button onClick={() => openForm('request')}>Request supply</Button>
          </>
        }
      >
        <div className="ws-list">
          {list === 'requests' ? (
            <Register
              of={requests}
              label="Requests"
              columns={columns.requisitions}
              onOpen={show}
              empty="Nothing was requested yet"
            >
              <ViewTabs label="List" value={list} onChange={setList} options={LISTS} />
            </Register>
          ) : (
            <Register
              of={returns}
              label="Returns"
              columns={columns.returns}
              onOpen={show}
              empty="Nothing was sent back yet"
            >
              <ViewTabs label="List" value={list} onChange={setList} options={LISTS} />
            </Register>
          )}
        </div>
      </Dialog>
      {form === 'request' && <RequestWardSupplyModal {...common} onSuccess={() => void requests.reload()} />}
      {form === 'return' && (
        <ReturnStockToPharmacyModal {...common} onSuccess={() => void returns.reload()} />
      )}
      {shown && list === 'requests' && (
        <WardRequisitionDetailsModal
          requisition={shown}
          wardData={wardData}
          onClose={() => show(undefined)}
        />
      )}
      {shown && list === 'returns' && (
        <WardRecordDialog
          title={shown.number || 'Return'}
          record={shown}
          wards={wardData}
          columns={WARD_COLUMNS.returned}
          onClose={() => show(undefined)}
        />
      )}
    </>
  );
}
