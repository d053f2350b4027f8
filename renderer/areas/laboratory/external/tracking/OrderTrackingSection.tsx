import { Select } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import type { ScreenProps } from '#ui/shell/screen';
import { momentColumn, patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { diagnosticsProvidersService } from '../../services/diagnosticsProvidersService';
import {
  externalOrderTrackingService,
  type OrderTrackingRow,
} from '../../services/externalOrderTrackingService';
import { isNotSent, ORDER_TRACKING_STATUSES } from '../../shared/external/orderWords';
import { LAB_PRIORITIES, priorityOf } from '../../shared/requests/turnaround';
import { DOMAINS } from '../catalog/catalogRules';
import { ManualResultModal } from './ManualResultModal';
import { orderedFor } from './manualResultRules';
import '../../shared/requests/requests.css';

const progress = ({ itemCount = 0, resultedCount = 0 }: OrderTrackingRow) =>
  itemCount > 0 ? `${resultedCount}/${itemCount} resulted` : '';
const isComplete = ({ itemCount = 0, resultedCount = 0 }: OrderTrackingRow) =>
  itemCount > 0 && resultedCount >= itemCount;

const isOver = (order: OrderTrackingRow) => isComplete(order) || order.status === 'cancelled';
const isPressing = (order: OrderTrackingRow) =>
  !isOver(order) && (isNotSent(order) || priorityOf(order) === 'stat');

const domainsOf = ({ domains = [] }: OrderTrackingRow) => domains.map(DOMAINS.label).join(', ');

const columns: Column<OrderTrackingRow>[] = [
  {
    id: 'order',
    title: 'Order #',
    value: order => order.placerOrderNumber,
    cell: order => (
      <span className="lab-two">
        <span className="ed-number">{order.placerOrderNumber || '—'}</span>
        <small>{progress(order)}</small>
      </span>
    ),
  },
  patientColumn(orderedFor),
  {
    id: 'provider',
    title: 'Provider',
    value: order => order.providerName,
    cell: order => (
      <span className="lab-two">
        <span>{order.providerName || '—'}</span>
        <small>{domainsOf(order)}</small>
      </span>
    ),
  },
  {
    id: 'status',
    title: 'Status',
    value: order => (isNotSent(order) ? 'Not sent' : ORDER_TRACKING_STATUSES.label(order.status)),
    cell: order =>
      isNotSent(order) ? (
        <span className="lab-two">
          <Tag color="critical">Not sent</Tag>
          <small>The provider did not answer</small>
        </span>
      ) : (
        <ORDER_TRACKING_STATUSES.Badge of={order.status} />
      ),
  },
  {
    id: 'priority',
    title: 'Priority',
    value: order => LAB_PRIORITIES.label(priorityOf(order)),
    cell: order =>
      priorityOf(order) === 'routine' ? 'Routine' : <LAB_PRIORITIES.Badge of={priorityOf(order)} />,
  },
  {
    id: 'times',
    title: 'Ordered, updated',
    value: order => parseMoment(order.orderedAt),
    cell: order => (
      <span className="lab-two">
        <span className="ed-number">{formatDateTime(order.orderedAt)}</span>
        <small>{formatDateTime(order.updatedAt)}</small>
      </span>
    ),
  },
];

const exported: Column<OrderTrackingRow>[] = [
  ...columns,
  { id: 'domain', title: 'Domain', value: domainsOf },
  momentColumn('updated', 'Last Updated', order => order.updatedAt),
];

const REFRESH_MS = 15_000;
const ALL = { status: '', providerId: '', domain: '' };

/** Every order to an outside provider, from the consulting room until its results are back. */
export function OrderTrackingSection({ user }: Pick<ScreenProps, 'user'>) {
  const [entered, setEntered] = useState<OrderTrackingRow>();
  const orders = useRegister({
    name: 'external orders',
    load: (query, signal) => externalOrderTrackingService.getOrderTracking(query, signal),
    filters: ALL,
    size: 20,
    ordered: true,
    changes: ['diagnostic-orders'],
    every: REFRESH_MS,
  });
  const providers = useLoaded({
    load: signal => diagnosticsProvidersService.listProviders({ limit: 100 }, signal),
  });
  return (
    <>
      <Register
        of={orders}
        label="External orders"
        columns={columns}
        people
        first={isPressing}
        done={isOver}
        search="Search order #, patient, provider…"
        failed="Failed to load order tracking"
        exportAs="external-orders"
        exportColumns={exported}
        empty="No external orders match. Orders placed to external providers appear here as they progress."
        next={order =>
          order.status === 'cancelled' || !order.placerOrderNumber
            ? undefined
            : { label: isComplete(order) ? 'Edit Result' : 'Enter Result', onClick: () => setEntered(order) }
        }
      >
        <Select
          aria-label="Provider"
          placeholder="All providers"
          data={(providers.data ?? []).map(({ id, name }) => ({ value: id, label: name ?? id }))}
          clearable
          w={170}
          {...orders.field('providerId')}
        />
        <Select
          aria-label="Domain"
          placeholder="All domains"
          data={DOMAINS.options}
          clearable
          w={130}
          {...orders.field('domain')}
        />
        <Select
          aria-label="Status"
          placeholder="All statuses"
          data={ORDER_TRACKING_STATUSES.options}
          clearable
          w={170}
          {...orders.field('status')}
        />
      </Register>
      {entered && (
        <ManualResultModal
          key={entered.id}
          order={entered}
          user={user}
          onSaved={() => {
            setEntered(undefined);
            void orders.reload();
          }}
          onClose={() => setEntered(undefined)}
        />
      )}
    </>
  );
}
