/*
 * Shows what should be reordered for a chosen number of safety stock days and turns the ticked
 * rows into purchase orders. The days field feeds a debounced value, and the load depends on that
 * value; the loaded rows, the ticked codes and the typed quantities then meet in ordersBySupplier,
 * whose orders are sent in sequence. Ticks and quantities are both keyed by drug code and live
 * apart from the rows, so they outlast a reload and must be cleared on purpose. A drug that was
 * asked for but is not suggested can be ordered through PurchaseOrderDialog instead.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconAlertTriangle, IconRefresh } from '@tabler/icons-react';
import { useMemo, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { formatTime, timeNow } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { AiInsightCallout } from '#ui/feedback/AiInsightCallout';
import { EmptyState } from '#ui/feedback/EmptyState';
import { NumberField } from '#ui/inputs/NumberField';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ChosenBar } from '#ui/table/ChosenBar';
import { DataTable } from '#ui/table/DataTable';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { type ReorderSuggestion, stockProcurementApi } from '../services/stockProcurementApi';
import type { StockTabProps } from '../stock/StockHub';
import { PurchaseOrderDialog } from './PurchaseOrderDialog';
import { columns, NOT_TYPED, TypingContext } from './replenishmentColumns';
import { codeOf, createdText, ordersBySupplier, type SupplierOrder, urgencyOf } from './replenishmentRules';

/**
 * One shared empty set for "nothing ticked". It is read-only because the same object is handed out
 * at every reset, and setting it twice gives React no reason to render again.
 */
const NOTHING: ReadonlySet<string> = new Set();

/** What runs out before the next delivery, and the orders that follow from it. */
export function ReplenishmentTab({ wanted: asked }: Pick<StockTabProps, 'wanted'>) {
  const [safety, setSafety] = useKept<number | ''>('pharmacy safety stock', 3);
  // An emptied field counts as 0 days. The 300 ms wait keeps a quickly typed 14 from loading once
  // for 1 and again for 14.
  const [days] = useDebouncedValue(Number(safety) || 0, 300);
  // Takes the drug the tab was opened with and then lives on its own: it can be dropped once it is
  // ordered, and a later change of the prop is not picked up.
  const [wanted, want] = useState(asked);
  // The drug asked for is ticked before any rows are there. If it is not among them later, the
  // selection below leaves it out.
  const [chosen, setChosen] = useState(() => (asked ? new Set([asked.drugCode]) : NOTHING));
  const [isOrdering, setIsOrdering] = useState(false);
  // Quantities typed over the suggestion, by drug code. An entry of '' means the field was emptied
  // again.
  const [typed, setTyped] = useState(NOT_TYPED);
  const [refreshedAt, setRefreshedAt] = useState<Date>();
  const [failures, setFailures] = useState<string[]>([]);
  // Gives order() the DOM around the table, so it can look into the fields themselves and not only
  // at the state.
  const table = useRef<HTMLDivElement>(null);
  // The days are the choice this load hangs on, so the list belongs to the debounced value and not
  // to what stands in the field at the moment.
  const suggestions = useLoaded({
    choice: [days],
    load: signal => stockProcurementApi.getReorderSuggestions(days, signal),
  });
  // Quantities that nobody has ordered yet are lost with the tab.
  const guard = useUnsaved(Object.values(typed).some(quantity => quantity !== ''));
  // Memoised so that the context value changes only with the quantities. A new object at every
  // render would render again whatever reads the context.
  const typing = useMemo(
    () => ({
      typed,
      // Builds on the latest state and not on the one of this render, so two entries in quick
      // succession do not overwrite each other.
      type: (code: string, quantity: number | '') => setTyped(before => ({ ...before, [code]: quantity })),
    }),
    [typed],
  );
  // Ticks and quantities go together, since both were made against the list for the previous
  // number of days.
  const startAfresh = () => {
    setChosen(NOTHING);
    setTyped(NOT_TYPED);
  };
  const recalculate = useAction(
    async () => {
      const { updated, classes } = await stockProcurementApi
        .recalculateAbcClassification(90)
        .catch((error: unknown) => {
          // Throwing again keeps the run a failure; the lines after the call, which need the
          // answer, are not reached.
          throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not recalculate classification.'));
        });
      // A class that is missing from the answer counts as 0, so { A: 5 } reads "(A 5, B 0, C 0)".
      // With no classes at all the bracket is left out instead of showing three zeros.
      const { A = 0, B = 0, C = 0 } = classes;
      const parts = Object.keys(classes).length > 0 ? ` (A ${A}, B ${B}, C ${C})` : '';
      return `Classification recalculated: ${updated} items updated${parts}.`;
    },
    { reload: suggestions, done: text => text, onDone: () => setRefreshedAt(timeNow()) },
  );

  // An empty list until data is there, so that everything derived below can be worked out during
  // the first load too.
  const rows = suggestions.data?.rows ?? [];
  const isWanted = (row: ReorderSuggestion) => codeOf(row) === wanted?.drugCode;
  // Starts from the rows and not from the ticks: a code that a reload no longer brings is neither
  // counted nor ordered, even while it is still in the set.
  const selected = rows.filter(row => chosen.has(codeOf(row)));
  // Rows without a supplier drop out before counting: suppliers 1, 1 and none make 1.
  const suppliers = new Set(selected.map(row => row.supplierId).filter(Boolean)).size;
  // Kept at 1 or more so that the button does not offer 0 orders when no ticked row has a
  // supplier. Pressing it then leads to the error in create, which says what to do.
  const orderCount = Math.max(1, suppliers);

  const create = useAction(
    async () => {
      const { orders, skipped } = ordersBySupplier(selected, typed);
      // Cleared before the check below can throw, so that the failures of the last attempt do not
      // stand beside a new error.
      setFailures([]);
      if (orders.length === 0)
        throw new Error(
          'None of the selected items has a supplier on record. Set one on the stock item or in Suppliers first.',
        );
      const created: SupplierOrder[] = [];
      const failed: string[] = [];
      // One after the other: a refused order holds up none of the others.
      for (const order of orders) {
        const { supplierId, supplierName, lines } = order;
        try {
          await stockProcurementApi.createPurchaseOrder({ supplierId, lines });
          created.push(order);
        } catch (error) {
          // Caught inside the loop, so the run as a whole does not fail. The supplier is named in
          // the alert instead.
          failed.push(`${supplierName} (${pharmacyErrorMessage(error, 'failed')})`);
        }
      }
      setFailures(failed);
      // What could not be ordered stays chosen, with its quantities.
      const done = new Set(created.flatMap(({ lines }) => lines.map(({ drugCode }) => drugCode)));
      // Without this the drug would probably vanish from the suggestions after the order, and the
      // notice would offer to order it once more.
      if (wanted && done.has(wanted.drugCode)) want(undefined);
      // Works on the latest ticks, which may have changed while the orders were under way. If the
      // order for a and c went through and the one for b was refused, only b keeps its tick and
      // its quantity.
      setChosen(before => new Set([...before].filter(code => !done.has(code))));
      setTyped(before => Object.fromEntries(Object.entries(before).filter(([code]) => !done.has(code))));
      return created.length > 0 ? createdText(created, skipped) : '';
    },
    { reload: suggestions, done: text => text },
  );

  // What nobody can read yet must not be ordered as it was suggested.
  const order = () => {
    // The whole table is searched, not just the ticked rows. Without a table on screen there is no
    // field to search, and the run goes ahead.
    if (!table.current || !holdsRefusedEntry(table.current)) create.run();
  };

  // The notice about the drug asked for waits for the data, so it does not flash up during the
  // first load. Closing the dialog forgets that drug, which takes away the dialog and the notice
  // together.
  return (
    <>
      <PageHeader
        title="Replenishment"
        detail="Reorder points are computed from actual consumption and each supplier's lead time — not from a fixed level typed in by hand."
      >
        <Text component="label" size="sm" htmlFor="safety-stock">
          Safety stock (days)
        </Text>
        <NumberField
          id="safety-stock"
          w={72}
          min={0}
          max={90}
          decimals={0}
          value={safety}
          onChange={value =>
            guard.leave(() => {
              // Runs inside guard.leave because other days discard the very quantities the guard
              // watches over.
              startAfresh();
              // Only a missing number becomes ''; a typed 0 is kept, which || would have lost.
              setSafety(asNumber(value) ?? '');
            })
          }
        />
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          title="ABC is recalculated weekly (Monday 4am). Press this for an on-demand refresh."
          loading={recalculate.busy}
          onClick={() => recalculate.run()}
        >
          Recalculate ABC
        </Button>
      </PageHeader>
      {refreshedAt && (
        <p className="ps-note">
          Classification last refreshed {formatTime(refreshedAt)} — otherwise weekly, Monday 4am.
        </p>
      )}
      <ActionError of={recalculate} />
      <ActionError of={create} />
      {failures.length > 0 && (
        <Alert
          role="alert"
          color="red"
          icon={<IconAlertTriangle size={18} />}
          mb="md"
          withCloseButton
          closeButtonLabel="Close"
          onClose={() => setFailures([])}
        >
          Failed for {failures.join('; ')}
        </Alert>
      )}
      <InTurn ready={!suggestions.loading}>
        {() => (
          <AiInsightCallout
            className="ps-forecast"
            title="AI Inventory Forecast"
            text={suggestions.data?.forecast}
          />
        )}
      </InTurn>
      {wanted && suggestions.data && !rows.some(isWanted) && (
        <Alert role="status" color="info" mb="md">
          {wanted.medicineName} is not suggested: by its use so far there is enough of it, here or on order.{' '}
          <Button size="compact-sm" variant="default" onClick={() => setIsOrdering(true)}>
            Order it all the same
          </Button>
        </Alert>
      )}
      <PageCard flush>
        <Loaded
          from={suggestions}
          failed="Could not load reorder suggestions."
          isEmpty={data => data.rows.length === 0}
          empty={
            <EmptyState
              type="inventory"
              size="small"
              title="Nothing needs reordering"
              description="An empty list here is usually correct. Suggestions only appear for items at or below both their computed reorder point and their reorder level — and an item with no dispensing history has no usage rate to calculate from yet."
            />
          }
        >
          {data => (
            <TypingContext value={typing}>
              <div ref={table}>
                <DataTable
                  label="Reorder suggestions"
                  rows={data.rows}
                  columns={columns}
                  rowKey={codeOf}
                  people
                  first={isWanted}
                  marked={row => urgencyOf(row) === 'critical' && 'Runs out'}
                  selected={chosen}
                  onSelect={setChosen}
                />
              </div>
            </TypingContext>
          )}
        </Loaded>
      </PageCard>
      <ChosenBar count={selected.length} onClear={() => setChosen(NOTHING)}>
        <Group gap="sm">
          {suppliers > 1 && (
            <Text size="sm">
              across {suppliers} suppliers — {suppliers} separate orders
            </Text>
          )}
          <Button loading={create.busy} onClick={order}>
            Create {counted(orderCount, 'purchase order')}
          </Button>
        </Group>
      </ChosenBar>
      {isOrdering && wanted && <PurchaseOrderDialog wanted={wanted} onClose={() => want(undefined)} />}
    </>
  );
}
