/*
 * Shows one request as a road of stages, with the facts and latest entries beside it and the
 * possible actions below. One load brings the request with its inspection, purchase and job;
 * presentParts picks the current ones, and title, cost, footer and stages are all derived from
 * them. The actions come from the step lists of each record and reload the whole request when
 * done, so everything moves on together. Until the data is there the derived values are undefined,
 * and title and footer have to cope with that.
 */
import { Alert, Button } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatusActions } from '#ui/dialogs/StatusActions';
import type { StatusAction } from '#ui/dialogs/statusActions';
import { messageTo } from '#ui/messaging/messageTo';
import { FactList } from '#ui/page/FactList';
import type { EntryProps, OpenEntry } from '../dialogs';
import { jobSteps } from '../jobs/jobSteps';
import { PurchaseLines } from '../procurement/PurchaseLines';
import { purchaseSteps } from '../procurement/purchaseSteps';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { FileList } from '../shared/FileList';
import { ActivityList } from '../shared/History';
import { firstSentence } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import {
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STAGE_LABELS,
} from '../vocabulary';
import { requestSteps } from './requestSteps';
import { lateText, presentParts, roadOf, type StageOfRoad } from './road';
import '../maintenance.css';

/** The usual next step; the others stand with the record itself. */
const mainOf = <Rec,>(steps: readonly StatusAction<Rec>[]) => steps.filter(({ tone }) => tone === 'main');

/**
 * From the key of a stage to the kind of entry that opens for it. The stages without a record of
 * their own are missing on purpose: their header gets no link.
 */
const KINDS = { inspection: 'inspection', procurement: 'procurement', work_order: 'workorder' } as const;

/** One broken thing from the report to the answer "it is fixed": every stage says who has it and since when. */
export function WorkRequestDetail({ id, onClose, onOpen, onNavigate }: EntryProps) {
  const workshop = useWorkshop();
  const { tz, settings, money } = workshop;
  // The id stands in choice because load depends on it, and changes names the collections that
  // touch this view: a request is shown together with its purchase and job.
  const loaded = useLoaded({
    choice: [id],
    load: signal => maintenanceService.getRequest(id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const request = loaded.data;
  // The empty object lets the three names be taken apart before the request has loaded; each of
  // them can be missing afterwards too.
  const { inspection, purchase, order } = request ? presentParts(request) : {};
  // Measured by the server's time, so a wrong clock on this computer does not make a request late.
  const late = request && lateText(request, serverNow().getTime());
  // Undefined while loading and for a priority without an entry in the settings. The sentence
  // about the time allowed is then left out, but the late text still stands.
  const target = settings.priorities.find(({ key }) => key === request?.priority);
  // The value of what has arrived, not of what was ordered: 3 received at 20 count 60, whatever
  // the ordered quantity. A line without a price counts as 0, which keeps the sum a number.
  const received = purchase?.lines.reduce((sum, line) => sum + line.received * (line.unitPrice ?? 0), 0);
  // A completed job has a final cost. Before that, the purchase gives a figure such as the 60
  // received of a total of 100, and without a purchase there is no cost to show. The label in the
  // facts switches on the same completedAt.
  const cost = order?.completedAt
    ? money(order.totalCost)
    : purchase && `${money(received)} of ${money(purchase.total)}`;
  const about = request && `${request.number} · ${request.location}`;
  return (
    <Dialog
      title={
        <span className="mt-title">
          {request ? firstSentence(request.description, 70) : 'Work request'}{' '}
          {request && <MAINTENANCE_PRIORITY_LABELS.Badge of={request.priority} />}
        </span>
      }
      sub={
        request &&
        [
          request.number,
          request.location,
          [request.requestedByName, request.contact].filter(Boolean).join(', '),
        ]
          .filter(Boolean)
          .join(' · ')
      }
      size={1040}
      onClose={onClose}
      foot={
        request && (
          <>
            {request.requestedBy ? (
              <Button
                variant="subtle"
                color="gray"
                size="sm"
                mr="auto"
                onClick={() =>
                  messageTo(onNavigate, {
                    userId: request.requestedBy,
                    displayName: request.requestedByName,
                    about: `${request.number}, ${request.description}`,
                  })
                }
              >
                Message {request.requestedByName}
              </Button>
            ) : (
              <span style={{ marginRight: 'auto' }} />
            )}
            <StatusActions
              of={request}
              actions={requestSteps(request, workshop, onOpen)}
              about={about}
              reload={loaded}
              size="sm"
            />
            {request.stage === 'inspection' && inspection && inspection.savedHere !== 'completed' && (
              <Button size="sm" onClick={() => onOpen({ kind: 'inspection', id: inspection._id })}>
                Record inspection
              </Button>
            )}
            {/* They stay where a colleague moves the request on: a dialog of theirs may be open. */}
            {purchase && (
              <StatusActions
                key={purchase._id}
                of={purchase}
                actions={request.stage === 'procurement' ? mainOf(purchaseSteps(purchase, workshop)) : []}
                about={`${purchase.number} · ${purchase.lines.map(({ name }) => name).join(', ')}`}
                reload={loaded}
                size="sm"
              />
            )}
            {order && (
              <StatusActions
                key={order._id}
                of={order}
                actions={request.stage === 'work_order' ? mainOf(jobSteps(order, workshop)) : []}
                about={`${order.number} · ${order.location}`}
                reload={loaded}
                size="sm"
              />
            )}
          </>
        )
      }
    >
      <Loaded from={loaded} failed="This request could not be loaded.">
        {shown => (
          <div className="mt-sheet">
            <ol>
              {roadOf(shown, tz, settings.autoCloseDays).map(stage => (
                <Stage key={stage.key} stage={stage} onOpen={onOpen}>
                  {contentOf(shown, stage, tz)}
                </Stage>
              ))}
            </ol>
            <aside>
              {late && (
                <p className="mt-target">
                  <b>{late}</b>
                  {target?.completeMins &&
                    `${MAINTENANCE_PRIORITY_LABELS.label(shown.priority)}: to be done within ${durationText(target.completeMins)}`}
                </p>
              )}
              {shown.status === 'cancelled' && (
                <Alert color="gray" mb="sm">
                  Cancelled: {shown.cancelReason}
                </Alert>
              )}
              <FactList
                facts={[
                  ['Asset', shown.asset && `${shown.asset.code}, ${shown.asset.name}`, true],
                  ['Trade', shown.trade || 'Not set', true],
                  ['Needed by', formatOpsDateShort(purchase?.neededBy), true],
                  [order?.completedAt ? 'Cost' : 'Cost so far', cost, true],
                ]}
              />
              <h3>Latest</h3>
              <ActivityList items={shown.history.slice(0, 8)} zone={tz} isCopy={loaded.fromCache} />
            </aside>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}

/** 1440 as "24 hours", 20160 as "14 days". */
export function durationText(minutes: number): string {
  // Below an hour the minutes stay as they are; rounding to tenths of an hour would blur them.
  if (minutes < 60) return counted(minutes, 'minute');
  // Six minutes are a tenth of an hour and 144 a tenth of a day, so rounding before dividing by 10
  // leaves one decimal: 90 gives 15 and so 1.5 hours, 3600 gives 25 and so 2.5 days. Exactly 2880
  // is still told as 48 hours.
  return minutes <= 2880
    ? counted(Math.round(minutes / 6) / 10, 'hour')
    : counted(Math.round(minutes / 144) / 10, 'day');
}

/** What each stage has to tell; what lies ahead says only what it waits for. */
function contentOf(request: MaintenanceRequest, { key, state }: StageOfRoad, zone?: string): ReactNode {
  // Uses the same selection as the footer, so a stage tells of the very record whose steps are
  // offered below.
  const { inspection, purchase, order } = presentParts(request);
  // Comes before the test for skipped stages, so the report itself is told in every state. The
  // description is repeated only when the title had to shorten it.
  if (key === 'request')
    return (
      <>
        {firstSentence(request.description, 70) !== request.description && request.description}
        {state === 'now' && request.withWho && <p className="mt-quiet">Now with {request.withWho}</p>}
        {request.problem && (
          <Alert color="warning" my={6}>
            <b>Still a problem after the work:</b> {request.problem}
          </Alert>
        )}
        {request.attachments.length > 0 && <FileList files={request.attachments} zone={zone} />}
      </>
    );
  // Has to stand before the stages below: a skipped one stays empty even if a record for it
  // exists.
  if (state === 'skipped') return null;
  if (key === 'inspection') return inspection?.findings;
  if (key === 'procurement') return purchase && <PurchaseLines purchase={purchase} />;
  // The safety note is for whoever still has to do the work, so it goes once the job is completed;
  // what was done stays.
  if (key === 'work_order')
    return (
      <>
        {order?.safety && !order.completedAt && (
          <Alert color="warning" my={6}>
            <b>Safety:</b> {order.safety}
          </Alert>
        )}
        {order?.workDone}
      </>
    );
  // Only the stages after the work get this far. Ahead of time they say what will be asked; later
  // their header says enough.
  if (state === 'next') return `${request.requestedByName} is asked whether it is fixed.`;
  return null;
}

interface StageProps {
  stage: StageOfRoad;
  onOpen: OpenEntry;
  children: ReactNode;
}

/**
 * A skipped stage is drawn like one that lies ahead, and only a finished one gets the tick. The
 * current one is also marked for screen readers.
 */
function Stage({ stage: { key, state, who, when, number, id }, onOpen, children }: StageProps) {
  // The test with "in" makes the cast true: any other key gives undefined. The number becomes a
  // link only if kind, number and id are all there, so it never opens nothing.
  const kind = key in KINDS ? KINDS[key as keyof typeof KINDS] : undefined;
  return (
    <li data-state={state === 'skipped' ? 'next' : state} aria-current={state === 'now' ? 'step' : undefined}>
      <i>{state === 'done' && <IconCheck size={13} stroke={3} />}</i>
      <header>
        <h3>{MAINTENANCE_STAGE_LABELS.label(key)}</h3>
        {number && kind && id && (
          <button type="button" className="mt-link" onClick={() => onOpen({ kind, id })}>
            {number}
          </button>
        )}
        <span>
          {who && <b>{who}</b>}
          {who && when && ', '}
          {when}
        </span>
      </header>
      {children && <div>{children}</div>}
    </li>
  );
}
