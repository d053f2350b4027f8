import { type ComponentType, useState } from 'react';
import { useKept } from '#ui/data/useKept';
import { mayLeave } from '#ui/dialogs/unsaved';
import { TabbedPage } from '#ui/page/TabbedPage';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { ColdChainLogTab } from '../outgoing/ColdChainLogTab';
import { ExpiryHorizonsTab } from '../outgoing/ExpiryHorizonsTab';
import { RecallsTab } from '../outgoing/RecallsTab';
import { WriteOffsTab } from '../outgoing/WriteOffsTab';
import { PurchaseOrdersTab } from '../procurement/PurchaseOrdersTab';
import { ReplenishmentTab } from '../procurement/ReplenishmentTab';
import { SuppliersTab } from '../procurement/SuppliersTab';
import { StockInventoryTab } from './StockInventoryTab';
import { STOCK_HUB_TABS, type StockHubTab, type WantedMedicine } from './stockTabs';

/** What a tab gets: the way to another one. */
export interface StockTabProps {
  onTab: (tab: StockHubTab, wanted?: WantedMedicine) => void;
  /** What somebody came to this tab for. */
  wanted?: WantedMedicine;
  /** To the register of controlled drugs, the only place where these are counted. */
  onRegister: () => void;
}

const TABS: Record<StockHubTab, ComponentType<StockTabProps>> = {
  inventory: StockInventoryTab,
  replenishment: ReplenishmentTab,
  'purchase-orders': PurchaseOrdersTab,
  suppliers: SuppliersTab,
  'expiry-horizons': ExpiryHorizonsTab,
  recalls: RecallsTab,
  'write-offs': WriteOffsTab,
  'cold-chain-log': ColdChainLogTab,
};

interface StockHubProps extends ScreenProps {
  initialTab?: StockHubTab;
}

/** Everything that lies on the shelves, comes to them and has to leave them. */
export function StockHub({ initialTab, onNavigate }: StockHubProps) {
  const [tab, setTab] = useKept<StockHubTab>('pharmacy stock tab', 'inventory', initialTab);
  const [wanted, want] = useState<WantedMedicine>();
  const choose = async (next: StockHubTab, medicine?: WantedMedicine) => {
    if (!(await mayLeave())) return;
    want(medicine);
    setTab(next);
  };
  const Tab = TABS[tab];
  return (
    <TabbedPage
      tabs={<ViewTabs label="Stock" value={tab} onChange={next => choose(next)} options={STOCK_HUB_TABS} />}
    >
      <Tab onTab={choose} wanted={wanted} onRegister={() => onNavigate('controlled-drugs')} />
    </TabbedPage>
  );
}
