/*
 * Lists leave requests and lets somebody decide on them, with the effect on cover beside each. The
 * requests are loaded by the chosen filter; for the pending ones the effect is then worked out
 * separately, while decided ones show what is stored with them. An approval asks for confirmation
 * first, a rejection takes its reason from a dialog, and both end in `send`. Its answer becomes
 * the notice, and the requests and effects are loaded again.
 */
import { Button, Group, Table, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { formatDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useAllMixed } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { ViewTabs } from '#ui/page/ViewTabs';
import { type LeaveRequest, leaveRequestOf, vacatedIn } from '../services/leaveRequest';
import { type LeaveImpactPreview, ROSTERS, rosterService } from '../services/rosterService';
import { staffService } from '../services/staffService';
import { isLeaveMeant } from '../shared/isLeaveMeant';
import { RecordLeaveDialog } from '../shared/RecordLeaveDialog';
import { COVER_IMPACT_LABELS, LEAVE_REQUEST_STATUS_LABELS } from '../vocabulary';
import { decidedNotice, isPast, type LeaveDecision, leaveDates, leaveInOrder, leaveName } from './leaveRules';
import { NoticeBar } from './NoticeBar';
import { type Notice, shortDay } from './rosterRules';

/**
 * Without `canApprove` there are neither decisions nor recording: the button to record leave needs
 * both rights.
 */
interface LeaveRequestsPanelProps {
  canApprove?: boolean;
  canRecord?: boolean;
  onChanged?: () => void;
}

const FILTERS = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'all', label: 'All' },
] as const;
/**
 * Taken from the options above, so that a new tab is a valid filter without a second list to keep.
 */
type Filter = (typeof FILTERS)[number]['value'];

/**
 * How many previews are asked for together. With 14 requests there are three rounds, of 6, 6 and
 * 2, each waiting for the one before.
 */
const AT_ONCE = 6;
/**
 * A leave without an end is taken as a single day: its start stands for both.
 */
const impactNow = ({ staffId, startDate, endDate }: LeaveRequest, signal?: AbortSignal) =>
  rosterService.previewLeaveImpact({ staffId, startDate, endDate: endDate || startDate }, signal);

/** What granting each of them would do now; one that could not be worked out is left out. */
async function impactsOf(requests: readonly LeaveRequest[], signal: AbortSignal) {
  const impacts: Record<string, LeaveImpactPreview | undefined> = {};
  // Once aborted, no further round begins; the signal also goes to the calls of the present round.
  for (let from = 0; from < requests.length && !signal.aborted; from += AT_ONCE)
    await Promise.all(
      requests.slice(from, from + AT_ONCE).map(async request => {
        // Caught for each request by itself: otherwise one failure would reject Promise.all and
        // take the effects of the others with it.
        impacts[request._id] = await impactNow(request, signal).catch(() => undefined);
      }),
    );
  return impacts;
}

/**
 * No shifts is an answer of its own and is said in words, as an empty table could be taken for one
 * that failed to load.
 */
const AffectedShifts = ({ impact }: { impact: LeaveImpactPreview }) =>
  impact.shifts.length === 0 ? (
    <p>This person has no published shifts in that range, so nothing needs covering.</p>
  ) : (
    <Table fz="xs" my="xs">
      <Table.Thead>
        <Table.Tr>
          {['Date', 'Shift', 'Role', 'Required', 'Now', 'After', 'Effect'].map(title => (
            <Table.Th key={title}>{title}</Table.Th>
          ))}
        </Table.Tr>
      </Table.Thead>
      <Table.Tbody>
        {impact.shifts.map(shift => (
          <Table.Tr key={shift.slotId}>
            <Table.Td>{shortDay(shift.shiftDate)}</Table.Td>
            <Table.Td>{shift.shiftLabel}</Table.Td>
            <Table.Td>{shift.roleRequired}</Table.Td>
            <Table.Td>{shift.required}</Table.Td>
            <Table.Td>{shift.assignedNow}</Table.Td>
            <Table.Td>{shift.assignedAfter}</Table.Td>
            <Table.Td>
              <Tag color={COVER_IMPACT_LABELS.color(shift.severity)}>{shift.note}</Tag>
            </Table.Td>
          </Table.Tr>
        ))}
      </Table.Tbody>
    </Table>
  );

/** Who asks to be away, and what that would do to the wards. */
export function LeaveRequestsPanel({
  canApprove = true,
  canRecord = true,
  onChanged,
}: LeaveRequestsPanelProps) {
  const [filter, setFilter] = useState<Filter>('pending');
  // The id of the one request whose shifts are unfolded, or empty for none. Opening another closes
  // the first.
  const [openId, setOpenId] = useState('');
  const [notice, setNotice] = useState<Notice>();
  // The request whose rejection is being written. While it is set, the dialog for the reason is
  // open.
  const [rejected, setRejected] = useState<LeaveRequest>();
  const [isRecording, setRecording] = useState(false);
  const prompt = usePrompt();

  const requests = useLoaded({
    choice: [filter],
    load: async signal => {
      // "All" is no status: it is expressed by sending none.
      const asked = filter === 'all' ? {} : { status: filter };
      // Read through all pages, as the order by effect and the number in the title need the whole
      // list and not its first page.
      const { rows } = await readAllPages(
        (page, limit) => staffService.getLeaveRequests({ ...asked, page, limit }, signal),
        { keys: ['leaves', 'requests'] },
      );
      return leaveRequestOf.list(rows);
    },
    changes: ['leave-requests', 'staff'],
  });
  // Only pending requests have their effect worked out. Under "All" that is a part of the rows;
  // where none is pending nothing is asked for, and the title shows no number.
  const waiting = requests.data?.filter(({ status }) => status === 'pending') ?? [];
  // Each decision changes what the others would do: two that leave a shift short leave it empty together.
  const impacts = useLoaded({
    view: [waiting.map(({ _id }) => _id)],
    load: signal => impactsOf(waiting, signal),
    changes: ['leave-requests', 'staff', ROSTERS],
    when: waiting.length > 0,
  });
  const areInOrder = useAllMixed(requests, impacts);
  // A pending request takes the effect as it is now; a decided one keeps the effect stored with
  // it, since working it out again would describe today's roster.
  const impactOf = (request: LeaveRequest) =>
    request.status === 'pending' ? impacts.data?.[request._id] : request.coverImpact;

  // The one way to the server for approvals and rejections. It catches nothing: if the review
  // fails, neither the notice nor `onChanged` follows, and the failure reaches whoever called.
  const send = async (request: LeaveRequest, decision: LeaveDecision, reviewNotes?: string) => {
    const answer = await staffService.reviewLeave(request._id, {
      decision,
      ...(reviewNotes && { reviewNotes }),
    });
    // The answer to the review says which shifts were vacated, and the notice is made from that,
    // not from the preview.
    setNotice(decidedNotice(decision, vacatedIn(answer)));
    onChanged?.();
  };
  // Tells the person as well as the caller: true means that the warning has been shown and there
  // is nothing more to do.
  const isTooLate = (request: LeaveRequest) => {
    if (!isPast(request)) return false;
    Toast.warning("You can't approve or reject a past leave request — its dates have already gone.", 5_000);
    return true;
  };
  const approve = useAction(
    async (request: LeaveRequest, decision: LeaveDecision) => {
      // The notice of the decision before goes first, or it would stand beside this one as if it
      // were its result.
      setNotice(undefined);
      // The date is checked before the question, so that nobody confirms an approval that is then
      // refused.
      if (isTooLate(request)) return;
      const title = `Approve the leave of ${leaveName(request)}?`;
      // Without a yes nothing is sent. Both kinds of approval ask here, the plain one and the one
      // that needs cover.
      if (!(await isLeaveMeant(prompt, request, { title, confirmLabel: 'Approve' }))) return;
      await send(request, decision);
    },
    {
      reload: [requests, impacts],
      done: false,
      // The notice stays in the panel with the server's own message as its detail, and takes the
      // place of the one cleared at the start.
      onFailed: error =>
        setNotice({ kind: 'error', text: 'Could not record the decision.', detail: apiErrorMessage(error) }),
    },
  );

  const cover = (request: LeaveRequest) => {
    // Looked up for decided requests too, but those return their status badge on the next line
    // before it is used.
    const impact = impactOf(request);
    if (request.status !== 'pending') return <LEAVE_REQUEST_STATUS_LABELS.Badge of={request.status} />;
    // Without an effect there are two cases. If the loading has ended, with data or with an error,
    // this request has none; if not, it is still being checked.
    if (!impact) return <Tag>{impacts.data || impacts.error ? 'Impact unavailable' : 'Checking cover…'}</Tag>;
    const { worstSeverity, shiftsAffected } = impact;
    return (
      <UnstyledButton
        title="Show the affected shifts"
        aria-expanded={openId === request._id}
        onClick={() => setOpenId(openId === request._id ? '' : request._id)}
      >
        <Tag color={COVER_IMPACT_LABELS.color(worstSeverity)}>
          {COVER_IMPACT_LABELS.label(worstSeverity)}
          {shiftsAffected > 0 && ` · ${shiftsAffected} shift(s)`}
        </Tag>
      </UnstyledButton>
    );
  };
  const decisions = (request: LeaveRequest) => {
    // Only "thin" and "critical" offer the approval that needs cover. While the effect is unknown
    // the empty text matches neither, and the button stays away.
    const isThin = ['thin', 'critical'].includes(impactOf(request)?.worstSeverity ?? '');
    // `running` holds what the action was called with, the request first. So only its own row
    // shows the spinner, while the buttons of the other rows are just disabled.
    const isOwn = approve.running?.[0]._id === request._id;
    return (
      <Group gap="xs" wrap="nowrap">
        {/* It comes when the cover has been checked: the others must not move under the hand. */}
        {isThin && (
          <Button
            size="xs"
            variant="default"
            title="Grant the leave, but keep the freed shifts flagged as needing cover"
            disabled={approve.busy}
            onClick={() => approve.run(request, 'approved_pending_cover')}
          >
            Approve, needs cover
          </Button>
        )}
        <Button
          size="xs"
          loading={isOwn}
          disabled={approve.busy}
          onClick={() => approve.run(request, 'approved')}
        >
          Approve
        </Button>
        <Button
          size="xs"
          variant="default"
          disabled={approve.busy}
          onClick={() => {
            // Checked before the dialog opens, so that nobody writes a reason for a request whose
            // dates have gone.
            if (!isTooLate(request)) setRejected(request);
          }}
        >
          Reject
        </Button>
      </Group>
    );
  };

  return (
    <PageCard
      flush
      title={`Leave Requests${waiting.length > 0 ? ` (${waiting.length} pending)` : ''}`}
      tools={
        <Group gap="sm">
          <ViewTabs label="Which requests" value={filter} onChange={setFilter} options={FILTERS} />
          {canApprove && canRecord && (
            <Button variant="default" onClick={() => setRecording(true)}>
              + Record leave
            </Button>
          )}
        </Group>
      }
    >
      {notice && <NoticeBar of={notice} onClose={() => setNotice(undefined)} />}
      <Loaded
        from={requests}
        // What each would do to the wards decides over their order, and an approval would reach somebody else's request.
        named={areInOrder}
        failed="Could not load leave requests."
        empty={
          filter === 'pending' ? (
            <EmptyState
              type="search"
              title="No pending leave requests"
              description="Requests awaiting a decision will appear here, with the effect each one would have on cover."
            />
          ) : (
            <EmptyState
              type="search"
              title="No leave requests"
              description="Nothing to show for this filter."
            />
          )
        }
      >
        {rows => (
          <Rows
            label="Leave requests"
            rows={leaveInOrder(rows, impactOf)}
            growing={impacts.loading}
            pageSize={20}
          >
            {request => {
              // The same lookup that orders the rows, so that a row's mark as critical agrees with
              // its place in the list.
              const impact = impactOf(request);
              // Where the name is the email address itself, the detail below leaves the address
              // out instead of saying it twice.
              const name = leaveName(request);
              return (
                <Row
                  key={request._id}
                  title={name}
                  critical={request.status === 'pending' && impact?.worstSeverity === 'critical'}
                  detail={[
                    request.staffEmail !== name && request.staffEmail,
                    leaveDates(request),
                    request.reason,
                    request.cutoffMissed &&
                      `asked for after the cut-off of ${formatDay(request.cutoffMissed)}`,
                    request.reviewNotes && `${request.reviewedBy || 'Decided'}: “${request.reviewNotes}”`,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                  below={openId === request._id && impact && <AffectedShifts impact={impact} />}
                >
                  {cover(request)}
                  {canApprove && request.status === 'pending' && decisions(request)}
                </Row>
              );
            }}
          </Rows>
        )}
      </Loaded>
      {rejected && (
        <ReasonDialog
          title="Reject this leave request?"
          message={`${leaveName(rejected)} — the requester sees the reason you give.`}
          label="Why is this request being rejected?"
          confirmLabel="Reject request"
          danger
          reload={[requests, impacts]}
          onConfirm={reason => send(rejected, 'rejected', reason)}
          onClose={() => setRejected(undefined)}
        />
      )}
      {isRecording && (
        <RecordLeaveDialog
          onClose={() => setRecording(false)}
          onSaved={() => {
            // Set here and not by `send`, as leave that is recorded goes through no decision in
            // this panel.
            setNotice({
              kind: 'info',
              text: 'Leave recorded.',
              detail: 'It was approved as it was recorded, and is listed under Approved.',
            });
            // The new leave is approved already and would not be seen under "Pending", where the
            // panel starts.
            setFilter('approved');
            void requests.reload();
            // Whoever holds this panel hears of recorded leave just as of a decision, so that what
            // depends on it can follow.
            onChanged?.();
          }}
        />
      )}
    </PageCard>
  );
}
