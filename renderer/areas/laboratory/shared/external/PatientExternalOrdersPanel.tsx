/*
 * Lists a patient's orders to outside providers with their results, and lets the user record a
 * shipment, acknowledge a critical value, follow the timeline or open images and reports. The
 * panel loads the orders and owns the two actions that change them; cards and items below only get
 * these handed down. Both actions ask first, then call a service and have the orders reloaded, so
 * the new state is read back and not patched in on the screen. An order still waiting on the
 * device is shown with fewer tools.
 */
import { Button, Text } from '@mantine/core';
import { Fragment, useState } from 'react';
import { recordIdOf } from '#areas/patients/services/patient';
import { openExternalLink } from '#core/bridge/bridge';
import { formatMoney } from '#core/display/money';
import { storageService } from '#core/files/storageService';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { type Action, useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { patientName } from '#ui/people/patientFacts';
import { SteadyList } from '#ui/table/SteadyList';
import {
  type ExternalDiagnosticOrder,
  type ExternalOrderItem,
  type ExternalOrderResult,
  externalDiagnosticsService,
} from '../../services/externalDiagnosticsService';
import { externalOrderTrackingService } from '../../services/externalOrderTrackingService';
import { pacsService } from '../../services/pacsService';
import {
  answersText,
  awaitsShipping,
  isCriticalAlone,
  isImaging,
  isNormal,
  newestOrders,
  valueText,
} from './externalOrderRules';
import { OrderTimelineModal } from './OrderTimelineModal';
import { isNotSent, NOT_SENT, orderStatusOf, RESULT_FLAGS } from './orderWords';
import './external.css';

export interface PatientExternalOrdersPanelProps {
  /** The patient's record, or as much of it as the caller has. */
  patient: Fields;
}

/**
 * The two tests complement each other: whatever is not imaging, an item without a domain included,
 * is listed under Laboratory, so no item is lost from a card.
 */
const DOMAINS = [
  ['lab', 'Laboratory', (item: ExternalOrderItem) => !isImaging(item)],
  ['imaging', 'Imaging', isImaging],
] as const;
/**
 * Results come in from outside while the panel is open, so the orders are asked for again every 15
 * seconds besides after known changes.
 */
const REFRESH_MS = 15_000;

/** What was ordered for a patient from outside providers, and what came back. */
export function PatientExternalOrdersPanel({ patient }: PatientExternalOrdersPanelProps) {
  const patientId = recordIdOf(patient);
  // The order whose timeline is open; undefined means that the dialog is closed.
  const [followed, setFollowed] = useState<ExternalDiagnosticOrder>();
  const prompt = usePrompt();
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => newestOrders(await externalDiagnosticsService.getByPatient(patientId, signal)),
    changes: ['diagnostic-orders'],
    every: REFRESH_MS,
  });
  const ship = useAction(
    async (order: ExternalDiagnosticOrder) => {
      const trackingNumber = await prompt.ask({
        title: 'Mark specimen shipped',
        label: 'Courier / tracking number (optional):',
        required: false,
        confirmLabel: 'Specimen shipped',
      });
      // Undefined means that the question was dismissed, and nothing is recorded. An empty answer
      // is something else: the number is optional, so the shipment is recorded without one.
      if (trackingNumber === undefined) return '';
      await externalDiagnosticsService.markShipped(idOf(order), trackingNumber);
      return 'Shipment recorded';
    },
    { done: text => text, failed: 'Failed to record shipment', reload: orders },
  );
  // Works on a single item, not on the whole order: two critical values in one order need two
  // acknowledgements.
  const acknowledge = useAction(
    async (item: ExternalOrderItem) => {
      // Repeats name and value, as in "CRITICAL Potassium: 6.4 mmol/L", with the patient's name
      // below, so that what is confirmed can be read once more. Without a value the colon is left
      // out too.
      const note = await prompt.ask({
        title: [`CRITICAL ${item.name ?? ''}`, valueText(item)].filter(Boolean).join(': '),
        message: `${patientName(patient)}: you confirm that you know of it and take care of what it needs.`,
        label: 'Read-back acknowledgement note (optional):',
        required: false,
        confirmLabel: 'Acknowledge',
      });
      // Dismissing leaves the warning in place; an empty note still acknowledges.
      if (note === undefined) return '';
      await externalOrderTrackingService.ackCritical(item.id, note);
      return 'Critical result acknowledged';
    },
    { done: text => text, failed: 'Failed to acknowledge', reload: orders },
  );
  const none = (
    <PageCard title="External diagnostics">
      <Text size="sm">
        No external diagnostic orders for this patient yet. Use <b>Order Diagnostics (External)</b> to create
        one.
      </Text>
    </PageCard>
  );
  // Without an id nothing is loaded, so Loaded would have nothing to show. The return stands after
  // all the hooks, which React needs to be called in the same order on each render.
  if (!patientId) return none;
  // Errors of both actions stand above the list, since the actions are shared by all cards and
  // belong to none of them.
  return (
    <>
      <ActionError of={ship} />
      <ActionError of={acknowledge} />
      <Loaded from={orders} failed="Failed to load external orders" empty={none}>
        {rows => (
          <SteadyList as="div" className="ed-orders">
            {rows.map(order => (
              <OrderCard
                key={idOf(order)}
                order={order}
                ship={ship}
                acknowledge={acknowledge}
                onTimeline={() => setFollowed(order)}
              />
            ))}
          </SteadyList>
        )}
      </Loaded>
      {followed && <OrderTimelineModal order={followed} onClose={() => setFollowed(undefined)} />}
    </>
  );
}

/**
 * Both actions are the panel's own. While one runs, its buttons are disabled in all cards, and its
 * running argument tells which of them shows the spinner.
 */
interface OrderCardProps {
  order: ExternalDiagnosticOrder;
  ship: Action<[ExternalDiagnosticOrder]>;
  acknowledge: Action<[ExternalOrderItem]>;
  onTimeline: () => void;
}

function OrderCard({ order, ship, acknowledge, onTimeline }: OrderCardProps) {
  const { providerName, status, priority, createdAt, placerOrderNumber, items = [], notes } = order;
  // An order that could not be sent is shown as failed, whatever its status field says.
  const { label, color } = orderStatusOf(isNotSent(order) ? 'failed' : status);
  // Only facts that exist remain, so the dots between them come out right. Consent without a
  // readable time is still shown, with the trailing blank trimmed off.
  const facts = [
    order.orderingClinicianName && `Ordered by ${order.orderingClinicianName}`,
    order.consentConfirmed &&
      `Consent recorded ✓ ${formatDateTime(order.consentConfirmedAt, 'short', '')}`.trim(),
    order.invoiceNumber && (
      <span title="Invoice generated automatically on result">Invoice {order.invoiceNumber}</span>
    ),
  ].filter(Boolean);
  // Either mark means that the provider has not heard of the order yet. The card then shows the
  // sync badge in place of the timeline, offers no shipping and says at its end what it is waiting
  // for.
  const waits = order._isLocal === true || order._offlineQueued === true;
  return (
    <PageCard
      title={providerName || 'External provider'}
      tools={
        <div className="ed-head">
          <Tag color={color}>{label}</Tag>
          {priority && priority !== 'routine' && (
            <Tag color={priority === 'stat' ? 'critical' : 'urgent'}>{priority.toUpperCase()}</Tag>
          )}
          <span className="ed-line">{formatDateTime(createdAt)}</span>
          {placerOrderNumber && <code title="Placer order number">{placerOrderNumber}</code>}
          {waits ? (
            <SyncPendingBadge item={order} />
          ) : (
            <Button
              variant="subtle"
              size="compact-sm"
              title="Full lifecycle event trail"
              onClick={onTimeline}
            >
              ◷ Timeline
            </Button>
          )}
        </div>
      }
    >
      {isNotSent(order) && (
        <div className="ed-critical" role="alert">
          {NOT_SENT}. Tell whoever looks after the integration, or order it elsewhere.
        </div>
      )}
      {facts.length > 0 && (
        <p className="ed-line">
          {facts.map((fact, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: each fact has its place
            <Fragment key={place}>
              {place > 0 && ' · '}
              {fact}
            </Fragment>
          ))}
        </p>
      )}
      {DOMAINS.map(([domain, title, isIn]) => {
        // A domain without items gets no heading; the number in the heading counts the items of
        // that domain only.
        const own = items.filter(isIn);
        if (own.length === 0) return null;
        // Shipping is offered once for the whole order, beside the laboratory heading, and only
        // while a laboratory item is still 'ordered' or 'sent'. Imaging has no specimen to ship.
        return (
          <section key={domain}>
            <div className="ed-head" style={{ margin: '10px 0 6px' }}>
              <h3>
                {title} ({own.length})
              </h3>
              {domain === 'lab' && !waits && awaitsShipping(order) && (
                <Button
                  variant="default"
                  size="compact-sm"
                  title="Record that the specimen was collected here and shipped to the provider"
                  loading={ship.running?.[0] === order}
                  disabled={ship.busy}
                  onClick={() => void ship.run(order)}
                >
                  ⇥ Mark specimen shipped
                </Button>
              )}
            </div>
            <ul className="ed-items">
              {own.map(item => (
                <OrderItem key={item.id} item={item} acknowledge={acknowledge} />
              ))}
            </ul>
          </section>
        );
      })}
      {waits && <p className="ed-line">The provider hears of it once there is a connection.</p>}
      {notes && <p className="ed-line">Notes: {notes}</p>}
    </PageCard>
  );
}

/**
 * One ordered test or examination with its result. The warning shows while the item is marked as
 * pending and has no time of acknowledgement; once that time is there, a line with the name and
 * note takes its place.
 */
function OrderItem({
  item,
  acknowledge,
}: {
  item: ExternalOrderItem;
  acknowledge: OrderCardProps['acknowledge'];
}) {
  const { name, status, result, price, standardSystem, standardCode, fillerOrderNumber } = item;
  // An item without a status of its own gets no tag, rather than one for an unknown status.
  const state = status ? orderStatusOf(status) : undefined;
  const answers = answersText(item.aoeAnswers);
  return (
    <li>
      <div className="ed-head">
        <b>{name}</b>
        {standardCode && (
          <span className="ed-line">{[standardSystem, standardCode].filter(Boolean).join(' ')}</span>
        )}
        {asText(price) && <span className="ed-line">{formatMoney(asText(price))}</span>}
        {state && <Tag color={state.color}>{state.label}</Tag>}
      </div>
      {result && <Result item={item} result={result} />}
      {item.criticalPending && !item.criticalAckAt && (
        <div className="ed-critical" role="alert">
          ⚠ CRITICAL RESULT — acknowledgement required
          <Button
            size="compact-sm"
            color="red"
            loading={acknowledge.running?.[0].id === item.id}
            disabled={acknowledge.busy}
            onClick={() => void acknowledge.run(item)}
          >
            Acknowledge (read-back)
          </Button>
        </div>
      )}
      {item.criticalAckAt && (
        <p className="ed-line">
          ✓ Critical acknowledged by {item.criticalAckByName || 'clinician'}
          {item.criticalAckNote && ` — "${item.criticalAckNote}"`}
        </p>
      )}
      {fillerOrderNumber && <p className="ed-line">Provider accession: {fillerOrderNumber}</p>}
      {answers && <p className="ed-line">AOE: {answers}</p>}
    </li>
  );
}

/**
 * Shows what came back for an item: value, flag, notes, report text and the ways to images and
 * document. Each part appears only if the result has it, so a report without a measured value gets
 * no empty value line.
 */
function Result({ item, result }: { item: ExternalOrderItem; result: ExternalOrderResult }) {
  const { referenceRange, flag, verifiedBy, notes, reportText, studyInstanceUid, imageCount } = result;
  // The stored key goes before the plain address; either one is enough for the report button.
  const document = firstOf(result.reportKey, result.reportUrl);
  const value = valueText(item);
  // The empty fallback only satisfies the type: the button that runs this is shown only with a
  // study UID.
  const open = useAction(async () => pacsService.openViewerByUid(studyInstanceUid ?? ''), {
    done: false,
    failed: 'Failed to open the DICOM viewer.',
  });
  const show = useAction(async () => {
    // If resolving fails or gives nothing, the stored text itself is tried, which works where it
    // is already a full address. A bare key such as "reports/a1.pdf" does not parse as one and
    // ends in the error below, not in a dead link.
    const address = (await storageService.resolveImageUrl(document).catch(() => undefined)) || document || '';
    // The name under which it is stored opens nothing by itself.
    if (!URL.canParse(address)) throw new Error('The report could not be opened. Please try again.');
    openExternalLink(address);
  });
  // No flag counts as normal, just like "N" or "n"; any other flag marks the value.
  const isOdd = !isNormal(flag);
  // A flag alone is enough for this line, so an abnormal result without a value is not hidden.
  // With the range 3.5 - 5.1, 6.4 flagged HH gets the usual flag badge, while 4.0 flagged HH says
  // only CRITICAL, because its value does not bear out "high".
  return (
    <>
      {(value || isOdd) && (
        <div className="ed-result" data-abnormal={isOdd || undefined}>
          <b>{value}</b>{' '}
          {isOdd &&
            (isCriticalAlone(result) ? (
              <Tag color="critical">CRITICAL</Tag>
            ) : (
              <RESULT_FLAGS.Badge of={flag} />
            ))}{' '}
          <span className="ed-line">
            {[referenceRange && `Ref: ${referenceRange}`, verifiedBy && `Verified by ${verifiedBy}`]
              .filter(Boolean)
              .join(' · ')}
          </span>
        </div>
      )}
      {notes && <p className="ed-line">{notes}</p>}
      {reportText && <p className="ed-report">Report: {reportText}</p>}
      <ActionError of={open} />
      <ActionError of={show} />
      {(studyInstanceUid || document) && (
        <div className="ed-head">
          {studyInstanceUid && (
            <Button
              variant="light"
              size="compact-sm"
              title="Open the DICOM images in the viewer"
              loading={open.busy}
              onClick={() => void open.run()}
            >
              🩻 View Images{imageCount ? ` (${imageCount})` : ''} ↗
            </Button>
          )}
          {document && (
            <Button
              variant="default"
              size="compact-sm"
              title="Open the scanned report document"
              loading={show.busy}
              onClick={() => void show.run()}
            >
              📄 View Report ↗
            </Button>
          )}
        </div>
      )}
    </>
  );
}
