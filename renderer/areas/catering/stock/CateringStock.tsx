import { useState } from 'react';
import { CateringRequisitionsPage } from './CateringRequisitionsPage';
import { CateringStockPage } from './CateringStockPage';
import { DailyConsumptionPage } from './DailyConsumptionPage';

export type StockView = 'stock' | 'consumption' | 'requisitions';

const PAGES = {
  stock: CateringStockPage,
  consumption: DailyConsumptionPage,
  requisitions: CateringRequisitionsPage,
};

/** The kitchen's stores, what was used of them, and what was ordered: three views under one title. */
export function CateringStock() {
  const [view, setView] = useState<StockView>('stock');
  const Page = PAGES[view];
  return <Page onView={setView} />;
}
