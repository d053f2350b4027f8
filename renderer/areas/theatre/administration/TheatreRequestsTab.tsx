/*
 * Lists theatre bookings by the state of their request and lets people with the approval right
 * review, approve or reject them. One function, gather, reads the bookings of a tab, and it serves
 * both the visible list and the numbers on the tabs, so the two follow the same rules. Review and
 * reject are fixed descriptions of a step, while approval opens its own dialog. After a decision
 * both loads are repeated, because a request may have moved from one tab to another. Searching
 * narrows the rows already loaded and leaves the tab numbers alone.
 */
import { Group, Paper } from '@mantine/core';
import { useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { useHasOperation } from '#core/access/accessHooks';
import { facilityClock, wallTimeOf } from '#core/display/facilityTime';
import { withUnit } from '#core/display/measures';
import { readAllPages } from '#core/kit/allPages';
import { addDays, formatDay, today } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { BOOKINGS, operatingTheatresService } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { startText, tellingApart } from '../shared/caseRules';
import { OperationName } from '../shared/Operation';
import { BOOKING_STATES } from '../vocabulary';
import { ApproveTheatreRequestDialog } from './ApproveTheatreRequestDialog';
import {
  filterOf,
  formatRequestRequirements,
  formatRequestTeam,
  type RequestFilterId,
  requestsIn,
  THEATRE_REQUEST_FILTERS,
} from './requestRules';
import './requests.css';

/**
 * Used for the query and for the hint above the list, so the text stays true when the number
 * changes.
 */
const DAYS_BACK = 90;

/** A tab whose list can't be read fails as a whole: half of it would hide somebody who waits. */
async function gather(id: RequestFilterId, signal?: AbortSignal): Promise<TheatreBooking[]> {
  // The filter says which statuses to read, and whether bookings that nobody requested have to be
  // kept out by the start date as well.
  const filter = filterOf(id);
  // Else every operation that was ever done here would be read.
  const since = filter.requireRequested ? { fromDate: addDays(today(), -DAYS_BACK) } : {};
  // Each status is read to its last page, 100 rows at a time, and the statuses run side by side.
  // Promise.all rejects as soon as one of them fails, which is what makes the tab fail as a whole.
  const lists = await Promise.all(
    filter.statuses.map(status =>
      readAllPages<TheatreBooking>(
        (page, limit) => operatingTheatresService.getBookingsPaged({ ...since, status, page, limit }, signal),
        { limit: 100 },
      ),
    ),
  );
  // The rows are joined in the order of filter.statuses, whichever answer came first, and
  // requestsIn has the last word on what belongs to the tab.
  return requestsIn(
    filter,
    lists.flatMap(({ rows }) => rows),
  );
}

/**
 * One line that tells the user which request a dialog is about. Without a procedure or a theatre
 * it reads "Procedure — (patient), theatre to be assigned, (start)".
 */
const aboutRequest = (
  { procedureNameSnapshot, patientNameSnapshot, theatreName, scheduledStart }: TheatreBooking,
  zone: string | undefined,
) =>
  `${procedureNameSnapshot || 'Procedure'} — ${[
    patientNameSnapshot,
    theatreName || 'theatre to be assigned',
    startText(scheduledStart, zone),
  ].join(', ')}`;

/**
 * The booking type is fixed here first, so that TypeScript can still infer the answers from the
 * ask part of each step below.
 */
const step = statusActionOf<TheatreBooking>();

const review = step({
  label: 'Review',
  title: 'Mark as under review',
  submit: 'Mark under review',
  warn: false,
  // Reviewing applies to a fresh request alone; one that is already under review doesn't meet this
  // condition.
  when: ({ status }) => status === 'requested',
  ask: {
    reviewNote: {
      kind: 'note',
      label: 'Note for the surgeon (optional)',
      placeholder: 'e.g. Checking anaesthetist availability…',
    },
  },
  // An empty note is left out of the body instead of being sent as an empty text.
  send: ({ _id }, { reviewNote }) =>
    operatingTheatresService.reviewBooking(_id, reviewNote ? { reviewNote } : {}),
  done: 'Marked as under review.',
  failed: 'Action failed. Please try again.',
});

const reject = step({
  label: 'Reject',
  tone: 'critical',
  title: 'Decline theatre request',
  submit: 'Decline request',
  keep: 'Go Back',
  // A function, because the sentence names the person who asked; without a name it starts with
  // "Whoever asked".
  warn: ({ requestedByName }) => `${requestedByName || 'Whoever asked'} is told, with the reason.`,
  ask: {
    reason: {
      kind: 'reason',
      label: 'Reason for declining',
      placeholder: 'e.g. No anaesthetist available that day',
      missing: 'This is required.',
    },
  },
  send: ({ _id }, { reason }) => operatingTheatresService.rejectBooking(_id, { reason }),
  done: 'Request declined.',
  failed: 'Action failed. Please try again.',
});

function RequestCard({
  request,
  steps,
  onDone,
}: {
  request: TheatreBooking;
  /**
   * The steps this user may take in this tab. An empty list leaves out the whole row of buttons.
   */
  steps: readonly StatusAction<TheatreBooking>[];
  onDone: () => void;
}) {
  // Pairs of label and text from two sources. The label is also the React key, so it has to be
  // unique across both.
  const lines = [...formatRequestTeam(request), ...formatRequestRequirements(request.requirements)];
  const { requestedByName, requestedByRole, requestedAt } = request;
  const zone = useRosterZone();
  // Parts that aren't known come out falsy and are filtered out where the line is joined, so no
  // stray separator appears. The role is added in brackets if there is one.
  const asked = [
    requestedByName && `Requested by ${requestedByName}${requestedByRole ? ` (${requestedByRole})` : ''}`,
    requestedAt &&
      `${formatDay(wallTimeOf(requestedAt, zone)?.day, 'short')}, ${facilityClock(requestedAt, zone)}`,
  ];
  return (
    <Paper component="li" withBorder radius="lg" className="tr-request">
      <header>
        <BOOKING_STATES.Badge of={request.status} />
        <h3>
          <OperationName of={request.procedureNameSnapshot} />
        </h3>
        {request.isMajorCase && <Tag color="warning">Major</Tag>}
      </header>
      <p>
        <b>{request.patientNameSnapshot || 'Unknown'}</b>
        {[
          tellingApart(request),
          request.theatreName || 'To be assigned',
          startText(request.scheduledStart, zone),
          withUnit(request.durationMinutes ?? '--', 'min'),
        ]
          .filter(Boolean)
          .map(part => ` · ${part}`)}
      </p>
      <p className="tr-quiet">
        {['Surgeon: '.concat(request.surgeonNameSnapshot || '--'), ...asked].filter(Boolean).join(' · ')}
      </p>
      {lines.length > 0 && (
        <dl>
          {lines.map(([label, text]) => (
            <div key={label}>
              <dt>{label}:</dt>
              <dd>{text}</dd>
            </div>
          ))}
        </dl>
      )}
      {request.notes && <p>For the theatre: {request.notes}</p>}
      {request.reviewNote && <p>Note: {request.reviewNote}</p>}
      {request.status === 'cancelled' && request.cancelledReason && (
        <p className="tr-declined">Declined: {request.cancelledReason}</p>
      )}
      {steps.length > 0 && (
        <Group mt="xs">
          <StatusActions of={request} actions={steps} about={aboutRequest(request, zone)} onDone={onDone} />
        </Group>
      )}
    </Paper>
  );
}

/**
 * The fields a search looks at, in one text. join turns a missing name into nothing, so the word
 * "undefined" can't be found. The empty check and the list both use it and must agree.
 */
const searchText = ({ patientNameSnapshot, surgeonNameSnapshot, requestedByName }: TheatreBooking) =>
  [patientNameSnapshot, surgeonNameSnapshot, requestedByName].join(' ');

/** What doctors have asked a theatre for: looked at, approved into a theatre, or declined with a reason. */
export function TheatreRequestsTab() {
  const [tab, setTab] = useState<RequestFilterId>('pending');
  const [search, setSearch] = useState('');
  const { ready, failOpen, hasOperation } = useHasOperation();
  // The buttons need a definite yes: while the rights are still loading, or when failOpen is set,
  // they stay away even if hasOperation would agree.
  const mayDecide = ready && !failOpen && hasOperation('operatingTheatres.booking.approve');
  // The tab is part of the choice, so another tab means another read; a change to bookings repeats
  // it too.
  const requests = useLoaded({ choice: [tab], load: signal => gather(tab, signal), changes: [BOOKINGS] });
  // Reads the lists of all tabs just to count them. If one fails there are no counts at all, and
  // the tabs then show without numbers while the list still works.
  const counts = useLoaded({
    load: async signal => {
      const all = await Promise.all(THEATRE_REQUEST_FILTERS.map(({ id }) => gather(id, signal)));
      // Promise.all keeps the order of its input, so position at belongs to the same filter in
      // both arrays, even if a later filter was answered first.
      return Object.fromEntries(THEATRE_REQUEST_FILTERS.map(({ id }, at) => [id, all[at]!.length]));
    },
    changes: [BOOKINGS],
  });
  // Both are needed: with the list alone reloaded, the tab would go on showing the old number.
  const changed = () => {
    void requests.reload();
    void counts.reload();
  };
  // Built inside the component, unlike review and reject, because its dialog has to call changed.
  const approve: StatusAction<TheatreBooking> = {
    label: 'Approve',
    tone: 'main',
    dialog: (request, onClose) => (
      <ApproveTheatreRequestDialog request={request} onDone={changed} onClose={onClose} />
    ),
  };
  // Tabs with requests still to be decided. The others offer no steps and show the hint about the
  // period instead.
  const isOpen = tab === 'pending' || tab === 'under_review';
  // The order here is the order handed to the card, and the condition of a single step, such as
  // that of review, is looked at per request.
  const steps = mayDecide && isOpen ? [review, approve, reject] : [];
  return (
    <>
      <Group gap="sm" mb="md">
        <ViewTabs
          label="Requests"
          options={THEATRE_REQUEST_FILTERS.map(({ id, label }) => ({
            value: id,
            label,
            count: counts.data?.[id],
            color: id === 'pending' ? 'warning' : undefined,
          }))}
          value={tab}
          onChange={setTab}
        />
        <SearchBox value={search} onChange={setSearch} placeholder="Search patient or surgeon…" />
      </Group>
      {!isOpen && <p className="tr-quiet">Operations of the last {DAYS_BACK} days and those to come.</p>}
      <Loaded
        from={requests}
        // Its buttons make a card higher.
        also={[{ loading: !ready }]}
        failed="The theatre requests could not be loaded."
        isEmpty={rows => !rows.some(row => holdsTyped(searchText(row), search))}
        empty={
          search.trim() ? (
            <EmptyState
              type="appointments"
              size="small"
              title="No matches"
              description="No requests match your search."
            />
          ) : (
            <EmptyState
              type="appointments"
              size="small"
              title="Nothing here"
              description="Requests in this state will appear here."
            />
          )
        }
      >
        {rows => (
          <SteadyList className="tr-list ui-cards" aria-label="Theatre Requests">
            {rows
              .filter(row => holdsTyped(searchText(row), search))
              .map(row => (
                <RequestCard key={row._id} request={row} steps={steps} onDone={changed} />
              ))}
          </SteadyList>
        )}
      </Loaded>
    </>
  );
}
