/*
 * Switches between the warehouse views and mounts just the chosen one, so the state inside a view
 * goes when its tab is left.
 */
import { useKept } from '#ui/data/useKept';
import { mayLeave } from '#ui/dialogs/unsaved';
import { TabbedPage } from '#ui/page/TabbedPage';
import { ViewTabs } from '#ui/page/ViewTabs';
import { WarehouseHistory } from './WarehouseHistory';
import { WarehouseMovements } from './WarehouseMovements';
import { WarehouseStock } from './WarehouseStock';
import { WAREHOUSE_TABS, type WarehouseTab } from './warehouseWords';
import '../stock/stock.css';

/** The store behind the pharmacy, and what goes to and fro between them. */
export function WarehousePage() {
  const [tab, setTab] = useKept<WarehouseTab>('warehouse tab', 'stock');
  // The tab changes only once mayLeave agrees; otherwise the current view stays mounted with its
  // input.
  const choose = async (next: WarehouseTab) => {
    if (await mayLeave()) setTab(next);
  };
  // Requests, transfers and returns share one component. The key makes React mount it anew for
  // each, so no filter or open dialog carries over.
  return (
    <TabbedPage tabs={<ViewTabs label="Warehouse" value={tab} onChange={choose} options={WAREHOUSE_TABS} />}>
      {tab === 'stock' && <WarehouseStock />}
      {tab === 'history' && <WarehouseHistory />}
      {tab !== 'stock' && tab !== 'history' && <WarehouseMovements key={tab} kind={tab} />}
    </TabbedPage>
  );
}
