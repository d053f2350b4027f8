/*
 * Shows the events of one external order in a dialog. They are loaded by the order's id when the
 * dialog is shown, and each is turned into a timeline entry whose title and colour come from the
 * same status words as the order's own tag.
 */
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Timeline } from '#ui/page/Timeline';
import {
  type ExternalDiagnosticOrder,
  externalDiagnosticsService,
} from '../../services/externalDiagnosticsService';
import { orderStatusOf } from './orderWords';

interface OrderTimelineModalProps {
  order: ExternalDiagnosticOrder;
  onClose: () => void;
}

/**
 * A domain that is not listed here gives no name, and the entry then goes without one.
 */
const DOMAINS: Record<string, string> = { lab: 'Laboratory', imaging: 'Imaging' };

/** Where an order has been on its way to the provider and back. */
export function OrderTimelineModal({ order, onClose }: OrderTimelineModalProps) {
  const events = useLoaded({
    choice: [idOf(order)],
    load: signal => externalDiagnosticsService.getEvents(idOf(order), signal),
  });
  // Provider and order number are joined only as far as they are there, so the subtitle has no
  // stray dot. Loading, failure and an empty list are left to Loaded; the entries are built only
  // from rows that came.
  return (
    <Dialog
      title="Order Timeline"
      sub={[order.providerName, order.placerOrderNumber].filter(Boolean).join(' · ')}
      onClose={onClose}
    >
      <Loaded
        from={events}
        failed="The timeline could not be loaded."
        empty="No events recorded for this order."
      >
        {rows => (
          <Timeline
            events={rows.map(({ id, createdAt, status, domain, note }) => ({
              id,
              at: createdAt,
              title: orderStatusOf(status).label,
              color: orderStatusOf(status).color,
              who: domain && DOMAINS[domain],
              detail: note,
            }))}
          />
        )}
      </Loaded>
    </Dialog>
  );
}
