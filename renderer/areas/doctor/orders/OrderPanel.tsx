/*
 * Shows the facts of one order in a side panel, with buttons for what its state allows. It holds
 * no state and changes nothing itself: the rules of the order rows decide which buttons appear,
 * and each press is passed to the page that owns the list. That page hands the changed order back
 * in, and the buttons and the state tag follow from it.
 */
import { Button, Group } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import { patientName } from '#ui/people/patientFacts';
import { identityFacts } from '#ui/people/patientIdentity';
import { canDiscontinue, canReferOut, canReroute, type OrderRow, stateColor, stateLabel } from './orderRows';

interface OrderPanelProps {
  order: OrderRow;
  /**
   * True while an order is being stopped; the button then shows that it is loading. The other
   * buttons do not depend on it.
   */
  busy: boolean;
  /**
   * Called at the press, without a question here; the caller has to ask before it stops anything.
   */
  onDiscontinue: () => void;
  /**
   * Serves both the first referral and a change of pharmacy, as one dialog does both.
   */
  onRefer: () => void;
  /** Results, pictures and what else was ordered stand in the chart. */
  onOpenPatient: () => void;
  onClose: () => void;
}

/** One order beside the list. */
export function OrderPanel(props: OrderPanelProps) {
  const { order, busy, onDiscontinue, onRefer, onOpenPatient, onClose } = props;
  // One button stands for two cases, and re-routing wins where both hold. An order that can be
  // re-routed and has an empty `orderTo` reads "Re-route", with "Currently routed to: pharmacy" as
  // its hint; one that can only be referred reads "Refer Out" and has no hint.
  const mayRefer = canReferOut(order) || canReroute(order);
  return (
    <SidePanel
      title={`Order ${order.number}`}
      sub={[patientName(order.patient), ...identityFacts(order.patient)].join(' · ')}
      onClose={onClose}
      foot={
        <Group>
          {canDiscontinue(order) && (
            <Button variant="default" c="red.7" loading={busy} onClick={onDiscontinue}>
              Discontinue
            </Button>
          )}
          {mayRefer && (
            <Button
              variant="default"
              title={
                canReroute(order)
                  ? `Currently routed to: ${order.orderTo || 'pharmacy'}. Click to re-route.`
                  : undefined
              }
              onClick={onRefer}
            >
              {canReroute(order) ? 'Re-route' : 'Refer Out'}
            </Button>
          )}
          {order.patientId && (
            <Button variant="default" onClick={onOpenPatient}>
              Open chart
            </Button>
          )}
        </Group>
      }
    >
      {order.medicine ? (
        <MedicineLine of={order.medicine} />
      ) : (
        <p style={{ marginTop: 0, fontWeight: 600 }}>{order.orderDetails || 'Nothing named'}</p>
      )}
      <FactList
        facts={[
          [
            'State',
            <Tag key="state" color={stateColor(order.orderState)}>
              {stateLabel(order.orderState)}
            </Tag>,
          ],
          ['Reason', order.refusedBecause, true],
          ['Ordered', formatDateTime(order.time || undefined)],
          ['Starts', order.beginsOn && formatDay(order.beginsOn)],
          ['To hand out', order.handedOut],
          ['Priority', order.priority],
          ['Visit type', order.visitType],
          ['Sent to', order.orderTo || order.stockAvailability?.pharmacyName],
          ['In stock there', asText(order.stockAvailability?.quantityOnHand)],
          ['Clinical notes', order.clinicalNotes, true],
        ]}
      />
    </SidePanel>
  );
}
