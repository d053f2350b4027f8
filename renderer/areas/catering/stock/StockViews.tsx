/*
 * Gives the stock pages one shared header, with the page's own controls placed before the tabs
 * that switch between views.
 */
import type { ReactNode } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { StockView } from './CateringStock';

export interface StockPageProps {
  onView: (view: StockView) => void;
}

interface StockHeaderProps extends StockPageProps {
  view: StockView;
  detail: string;
  children?: ReactNode;
}

/**
 * Without "as const" each value would widen to string and no longer fit the view type that the
 * tabs hand to onView.
 */
const VIEWS = [
  { value: 'stock' as const, label: 'Stores' },
  { value: 'consumption' as const, label: 'Daily consumption' },
  { value: 'requisitions' as const, label: 'Requisitions' },
];

export const StockHeader = ({ view, detail, onView, children }: StockHeaderProps) => (
  <PageHeader title="Stock" detail={detail}>
    {children}
    <ViewTabs label="Stock" value={view} onChange={onView} options={VIEWS} />
  </PageHeader>
);
