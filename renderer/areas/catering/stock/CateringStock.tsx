import { useState } from 'react';
import type { ScreenProps } from '#ui/shell/screen';
import { CateringRequisitionsPage } from './CateringRequisitionsPage';
import { CateringStockPage } from './CateringStockPage';
import { DailyConsumptionPage } from './DailyConsumptionPage';

export type StockView = 'stock' | 'consumption' | 'requisitions';

interface CateringStockProps extends ScreenProps {
  initialView?: string;
}

const PAGES = {
  stock: CateringStockPage,
  consumption: DailyConsumptionPage,
  requisitions: CateringRequisitionsPage,
};

/** The kitchen's stores, what was used of them, and what was ordered: three views under one title. */
export function CateringStock({ initialView }: CateringStockProps) {
  const [view, setView] = useState<StockView>(
    initialView && initialView in PAGES ? (initialView as StockView) : 'stock',
  );
  const Page = PAGES[view];
  return <Page onView={setView} />;
}
