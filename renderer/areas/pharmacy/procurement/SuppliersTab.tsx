/*
 * Lists the suppliers, with a side panel for the delivery record of one of them and dialogs to
 * add, edit or deactivate. The register is the shared centre: the side panel is built on it, and
 * both the supplier dialog and the deactivation are given it to reload. Which dialog is open is
 * told by the supplier held in state, while the open panel is held by useSidePanel. Deactivating
 * takes two steps, first the question and then the request, and closes the panel when it is done.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { asText, idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import { PageHeader } from '#ui/page/PageHeader';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { type Supplier, stockProcurementApi } from '../services/stockProcurementApi';
import { SupplierDialog } from './SupplierDialog';

/**
 * Used for the column, the panel, the question and the message alike, so that a supplier without a
 * name is called the same everywhere on this tab.
 */
const nameOf = (supplier: Supplier) => asText(supplier.name) || 'Supplier without a name';

const columns: Column<Supplier>[] = [
  {
    id: 'name',
    title: 'Supplier',
    value: nameOf,
    cell: row => (
      <span className="ui-whole">
        {nameOf(row)} <SyncPendingBadge item={row} />
      </span>
    ),
  },
  {
    id: 'contact',
    title: 'Contact',
    value: row => asText(row.contactName),
    cell: row => (
      <span className="ps-lines">
        {asText(row.contactName) || '—'}
        {row.phone && <small>{row.phone}</small>}
      </span>
    ),
  },
  {
    id: 'lead',
    title: 'Lead time',
    // A missing lead time counts as 7 here and reads "7 d (default)" in the cell, so the two have
    // to be changed together. A lead time of 7 that was entered reads "7 d", and a 0 stays 0.
    value: row => row.leadTimeDays ?? 7,
    cell: row => (typeof row.leadTimeDays === 'number' ? `${row.leadTimeDays} d` : '7 d (default)'),
    align: 'left',
  },
  { id: 'terms', title: 'Terms', value: row => asText(row.paymentTerms) },
];

/** What there is room for while one of them is open. */
const besideOpen = columns.filter(({ id }) => ['name', 'lead'].includes(id));

/** Whom the pharmacy orders from; how long they take decides when it has to order. */
export function SuppliersTab() {
  // Undefined means the dialog is closed, which is why adding needs a value of its own: 'new'
  // opens it without a supplier.
  const [edited, edit] = useState<Supplier | 'new'>();
  // The supplier the question is being asked about. Nothing is sent while it is merely set.
  const [leaving, setLeaving] = useState<Supplier>();
  const register = useRegister({
    name: 'pharmacy suppliers',
    load: stockProcurementApi.listSuppliers,
    size: 100,
    ordered: true,
    changes: ['suppliers'],
  });
  const panel = useSidePanel(register);
  // The supplier comes in as an argument of run and not from state, because the state is already
  // being cleared when the run starts.
  const deactivate = useAction(
    async (supplier: Supplier) => {
      await stockProcurementApi.deactivateSupplier(idOf(supplier)).catch((error: unknown) => {
        throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not deactivate the supplier.'));
      });
      // The message is made here, where the supplier is known; done only passes it on.
      return `${nameOf(supplier)} deactivated. Existing purchase orders are unaffected.`;
    },
    { reload: register, done: text => text, onDone: panel.close },
  );
  const { open } = panel;
  // The panel is keyed by the supplier's id, so opening another one mounts it afresh and does not
  // carry over the state of the one before. While it is open the table is cut down to name and
  // lead time.
  return (
    <>
      <PageHeader
        title="Suppliers"
        detail="Lead time drives the reorder point for every drug this supplier provides — keep it accurate."
      >
        <Button leftSection={<IconPlus size={16} />} onClick={() => edit('new')}>
          Add supplier
        </Button>
      </PageHeader>
      <ActionError of={deactivate} />
      <WithSidePanel panel={open && <Performance key={idOf(open)} supplier={open} onClose={panel.close} />}>
        <Register
          of={register}
          label="Suppliers"
          columns={open ? besideOpen : columns}
          people
          search="Search suppliers…"
          failed="Could not load suppliers."
          onOpen={panel.show}
          openLabel="Performance"
          openKey={open && idOf(open)}
          actions={row => [
            { label: 'Edit', onClick: () => edit(row) },
            { label: 'Deactivate', danger: true, onClick: () => setLeaving(row) },
          ]}
          empty={
            <EmptyState
              type="inventory"
              size="small"
              title="No suppliers"
              description="Add the suppliers you order from. Their lead times feed the reorder suggestions."
            />
          }
        />
      </WithSidePanel>
      {edited && (
        <SupplierDialog
          supplier={edited === 'new' ? undefined : edited}
          reload={register}
          onClose={() => edit(undefined)}
        />
      )}
      {leaving && (
        <DeleteConfirmModal
          isOpen
          title="Deactivate supplier"
          question={`Are you sure you want to deactivate ${nameOf(leaving)}?`}
          message="It will no longer be offered for new purchase orders. Existing purchase orders are not changed."
          confirmLabel="Deactivate"
          onCancel={() => setLeaving(undefined)}
          onConfirm={() => {
            // The question closes at once and does not wait for the server. The variable still
            // holds the supplier on the next line, since setting state only affects the next
            // render.
            setLeaving(undefined);
            // Not awaited: a failure is shown by the ActionError above the table.
            void deactivate.run(leaving);
          }}
        />
      )}
    </>
  );
}

/** How reliably somebody has delivered so far. */
function Performance({ supplier, onClose }: { supplier: Supplier; onClose: () => void }) {
  // The load hangs on the supplier's id, and the signal is handed on so that a request nobody
  // needs any more can be aborted.
  const performance = useLoaded({
    choice: [idOf(supplier)],
    load: signal => stockProcurementApi.getSupplierPerformance(idOf(supplier), signal),
  });
  // A rate of 0 is a real figure and reads "0%"; only a rate that is not a number becomes a dash
  // and brings up the hint. Address, e-mail and notes come from the supplier at hand and stand
  // outside Loaded, so they do not depend on the figures arriving.
  return (
    <SidePanel title={nameOf(supplier)} sub="Deliveries so far" onClose={onClose}>
      <Loaded from={performance} failed="No performance data available.">
        {({ totalOrders, totalReceipts, onTimeRate, averageDeliveryDays }) => (
          <>
            <FactList
              facts={[
                ['Orders placed', String(totalOrders ?? 0)],
                ['Deliveries received', String(totalReceipts ?? 0)],
                ['On time', typeof onTimeRate === 'number' ? `${onTimeRate}%` : '—'],
                ['Avg delivery', typeof averageDeliveryDays === 'number' ? `${averageDeliveryDays} d` : '—'],
              ]}
            />
            {typeof onTimeRate !== 'number' && (
              <p className="ps-hint">
                On-time figures need purchase orders with an expected delivery date set.
              </p>
            )}
          </>
        )}
      </Loaded>
      <FactList
        facts={[
          ['E-mail', supplier.email, true],
          ['Address', supplier.address, true],
          ['Notes', supplier.notes, true],
        ]}
      />
    </SidePanel>
  );
}
