import { IconFlask, IconPhoto, IconPill } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { OrderTab } from '../../shared/orders/orderTab';
import { useLabOrders } from '../../shared/orders/useLabOrders';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import type { PatientChartData } from '../usePatientChart';
import { type ChartOrder, chartOrders, ORDER_TABS, type OrderKind } from './orderRules';

const ICONS: Record<OrderKind, typeof IconPill> = { rx: IconPill, imaging: IconPhoto, lab: IconFlask };

/** The chart's sections with the results, pictures and papers of each kind. */
const SECTIONS: Record<OrderKind, string> = { rx: 'medicines', imaging: 'imaging', lab: 'labs' };

interface OrdersByStatusListProps {
  tab: OrderTab;
  orders: readonly ChartOrder[];
  onOpen: (order: ChartOrder) => void;
}

/** One status of orders: tests, medicines and pictures together. */
export function OrdersByStatusList({ tab, orders, onOpen }: OrdersByStatusListProps) {
  const [label, color] = ORDER_TABS[tab];
  return (
    <Rows label={`${label} orders`} rows={orders} pageSize={10}>
      {order => {
        const Icon = ICONS[order.kind];
        const isAlarming = order.isCritical && tab !== 'rejected';
        return (
          <Row
            key={order.id}
            icon={<Icon size={18} aria-hidden="true" />}
            critical={order.isCritical}
            title={order.name}
            detail={order.detail}
            onOpen={() => onOpen(order)}
          >
            <SyncPendingBadge item={order.record} />
            <Tag color={isAlarming ? 'critical' : (usualColor(order.status) ?? color)}>
              {isAlarming ? 'CRITICAL' : order.status}
            </Tag>
          </Row>
        );
      }}
    </Rows>
  );
}

/** All that was ordered for the patient, by how far it is. */
export function OrdersTab({ chart, onShow }: { chart: PatientChartData; onShow: (section: string) => void }) {
  const { patientId, medicines } = chart;
  const [chosen, setChosen] = useState<OrderTab>();
  const { orders: laboratory, reports } = useLabOrders(patientId);
  const imaging = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => imagingRequestsService.getPatientRequests(patientId, signal),
    changes: ['imaging-requests'],
  });
  const orders = useMemo(
    () =>
      chartOrders({
        laboratory: laboratory.data?.orders,
        names: laboratory.data?.names,
        reports: reports.data,
        medicines: medicines.data,
        imaging: imaging.data,
      }),
    [laboratory.data, reports.data, medicines.data, imaging.data],
  );
  const sources = [
    ['laboratory orders', laboratory],
    ['prescriptions', medicines],
    ['imaging requests', imaging],
  ] as const;
  const isLoading = sources.some(([, source]) => source.loading);
  const isWhole = sources.every(([, source]) => source.data !== undefined) && !laboratory.data?.isPartial;
  const tabs = Object.entries(ORDER_TABS) as [OrderTab, [string, string]][];
  const firstWithOrders = tabs.find(([value]) => orders.some(order => order.tab === value))?.[0];
  // Nobody has chosen yet: then it opens where there is something to see, once everything is here.
  const tab = chosen ?? (isLoading ? undefined : firstWithOrders) ?? 'pending';
  const shown = orders.filter(order => order.tab === tab);
  return (
    <PageCard title="Orders" flush>
      <Toolbar>
        <ViewTabs
          label="Status"
          value={tab}
          onChange={setChosen}
          options={tabs.map(([value, [label]]) => ({
            value,
            label,
            count: orders.filter(order => order.tab === value).length,
          }))}
        />
      </Toolbar>
      <ChartTrouble of={sources} />
      {laboratory.data?.isPartial && (
        <p className="pd-quiet pd-line">
          The laboratory could not be reached: orders that only it knows are missing here.
        </p>
      )}
      {shown.length > 0 ? (
        <OrdersByStatusList
          key={tab}
          tab={tab}
          orders={shown}
          onOpen={({ kind }) => onShow(SECTIONS[kind])}
        />
      ) : isLoading ? (
        <SkeletonRows />
      ) : (
        isWhole && <EmptyState title={`No ${ORDER_TABS[tab][0].toLowerCase()} orders`} size="small" />
      )}
    </PageCard>
  );
}
