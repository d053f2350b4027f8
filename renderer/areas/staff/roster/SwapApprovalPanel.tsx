/*
 * Shows shift swaps that both colleagues have agreed to and lets a planner approve or reject each
 * one. A hook loads the waiting swaps, keeps them fresh and runs a rule check for them; each row
 * then receives its own check. The check's severities steer the Approve button towards a refusal,
 * a dialog asking for a reason, or a direct approval. All decisions go through one helper, and
 * each is given the swap list to reload.
 */
import { Button, Group } from '@mantine/core';
import { IconArrowsExchange } from '@tabler/icons-react';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLive } from '#ui/data/useLive';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import {
  ROSTERS,
  type RosterShift,
  rosterService,
  type ShiftSwap,
  staffingLiveUpdates,
} from '../services/rosterService';
import { withReasons } from '../shared/my-shifts/rosterRefusals';
import { isBroken, violationText } from '../vocabulary';
import { shortDay } from './rosterRules';
import { type SwapCheck, useSwapChecks } from './useSwapChecks';

/**
 * A single shared array, so useSwapChecks gets the same reference on every render before the swaps
 * have loaded. A literal written in place would be a new array each time.
 */
const NONE: readonly ShiftSwap[] = [];

/** "12 Jan Night" */
function slotText(slot: RosterShift | undefined): string {
  // The empty object lets the destructuring work when the slot or its shift definition is missing.
  const { label, code } = slot?.shiftDefinition ?? {};
  // Trimming removes the space left when the date or the name is absent. With neither, the result
  // is empty and becomes "a shift".
  return `${slot?.shiftDate ? shortDay(slot.shiftDate) : ''} ${label || code || ''}`.trim() || 'a shift';
}

/**
 * A counterparty slot makes it a two-way exchange, shown with ⇄. Without one the requester simply
 * hands the shift over, shown with →, as in "Ann's 12 Jan Night → Ben".
 */
function swapText(swap: ShiftSwap): string {
  const { requesterName, counterpartyName, requesterSlot, counterpartySlot } = swap;
  return counterpartySlot
    ? `${requesterName || 'One colleague'}'s ${slotText(requesterSlot)} ⇄ ${counterpartyName || 'another'}'s ${slotText(counterpartySlot)}`
    : `${requesterName || 'A colleague'}'s ${slotText(requesterSlot)} → ${counterpartyName || 'a colleague'}`;
}

/**
 * Which reason dialog is open in a row; undefined means neither.
 */
type Asking = 'override' | 'reject';

interface SwapRowProps {
  swap: ShiftSwap;
  check: SwapCheck;
  list: LoadedState<ShiftSwap[]>;
}

function SwapRow({ swap, check, list }: SwapRowProps) {
  const [asking, setAsking] = useState<Asking>();
  // A refusal worked out here without a request. It is wrapped further down in the shape
  // ActionError expects, so it looks like any other failed action and can be dismissed.
  const [blocked, setBlocked] = useState('');
  // The rule that such a check finds broken has its line beforehand: buttons and roster stay where they are.
  const [isLate] = useState(check.loading);
  const broken = check.data?.violations.filter(isBroken) ?? [];
  // Joins the messages of one severity into a single text. It is empty when there are none, so the
  // same call serves as the test and as the wording.
  const textOf = (severity: string) =>
    broken
      .filter(each => each.severity === severity)
      .map(violationText)
      .join(' ');

  // Optional fields are added only when they are set. A plain approval sends just approve: true,
  // while an override sends approve, the reason as notes, and override: true.
  const decide = (approve: boolean, notes?: string, override?: true) =>
    withReasons(() =>
      rosterService.decideSwap(swap._id, { approve, ...(notes && { notes }), ...(override && { override }) }),
    );
  const approve = useAction(() => decide(true), {
    reload: list,
    done: 'Swap approved — both rosters updated.',
    failed: 'Could not record the decision.',
  });
  // Blocking is tested first because it cannot be overridden: a swap with one blocking and one
  // hard violation must not reach the reason dialog. Broken rules of any other severity do not
  // stop the direct approval.
  const press = () => {
    if (textOf('blocking')) setBlocked(`This swap cannot be approved. ${textOf('blocking')}`);
    else if (textOf('hard')) setAsking('override');
    else void approve.run();
  };

  // An error matters only while there is no result. If a later check fails, the chip goes on
  // showing the last result.
  const chip = () => {
    if (check.error && !check.data) return <Tag color="warning">Check unavailable</Tag>;
    if (!check.data) return <Tag>Checking…</Tag>;
    return broken.length > 0 ? (
      <Tag color="warning" title={broken.map(violationText).join('\n')}>
        Breaks a rule · {broken.length}
      </Tag>
    ) : (
      <Tag color="good">No rule broken</Tag>
    );
  };

  return (
    <Row
      title={swapText(swap)}
      detail={
        <>
          Both have agreed; approving moves the shift{swap.reason && ` · ${swap.reason}`}
          <div style={{ minHeight: isLate ? 16 : undefined }}>
            {broken.map(each => (
              <div key={`${each.code} ${each.message}`} style={{ color: 'var(--mantine-color-yellow-9)' }}>
                {violationText(each)}
              </div>
            ))}
          </div>
          <ActionError of={approve} mb={0} mt="xs" />
          <ActionError of={{ error: blocked, clearError: () => setBlocked('') }} mb={0} mt="xs" />
        </>
      }
    >
      {chip()}
      <Group gap="xs" wrap="nowrap">
        <Button size="xs" loading={approve.busy} onClick={press}>
          Approve
        </Button>
        <Button size="xs" variant="default" disabled={approve.busy} onClick={() => setAsking('reject')}>
          Reject
        </Button>
      </Group>
      {asking === 'override' && (
        <ReasonDialog
          title="This swap breaks a rostering rule"
          sub={swapText(swap)}
          message={`${textOf('hard')} Approving anyway is recorded against you on the request's violations snapshot.`}
          label="Why is this being approved over the rule?"
          confirmLabel="Approve anyway"
          danger
          reload={list}
          done="Swap approved — both rosters updated."
          onConfirm={reason => decide(true, reason, true)}
          onClose={() => setAsking(undefined)}
        />
      )}
      {asking === 'reject' && (
        <ReasonDialog
          title="Reject this swap?"
          sub={swapText(swap)}
          message="Both parties are notified, and their rosters stay as they are."
          label="Why is this swap being rejected?"
          confirmLabel="Reject swap"
          danger
          reload={list}
          done="Swap rejected."
          onConfirm={reason => decide(false, reason)}
          onClose={() => setAsking(undefined)}
        />
      )}
    </Row>
  );
}

/** Swaps on which both have agreed, for whoever plans the shifts. */
export function useSwapsToApprove(when: boolean) {
  // The same condition governs both the loading and the live updates, so a caller that passes
  // false starts neither.
  const swaps = useLoaded({
    when,
    load: signal => rosterService.getSwapsPendingApproval(signal),
    changes: [ROSTERS],
  });
  useLive(staffingLiveUpdates, { when, refresh: swaps.reload, every: 60_000 });
  return { swaps, checks: useSwapChecks(swaps.data ?? NONE) };
}

/**
 * For places that do not hold the swaps themselves. A parent that already calls the hook renders
 * SwapsToApprove with its result, which avoids a second load.
 */
export const SwapApprovalPanel = () => <SwapsToApprove of={useSwapsToApprove(true)} />;

/** Takes no room while nothing waits. */
export function SwapsToApprove({ of: { swaps, checks } }: { of: ReturnType<typeof useSwapsToApprove> }) {
  // The first load shows nothing while it runs and a retry only if it fails. Once there is data, a
  // failed refresh leaves the list in place.
  if (!swaps.data)
    return swaps.error ? (
      <LoadFailed
        error={swaps.error}
        what="Could not load swaps awaiting approval."
        onRetry={swaps.reload}
        busy={swaps.refreshing}
      />
    ) : null;
  if (swaps.data.length === 0) return null;
  return (
    <PageCard
      flush
      title={
        <>
          <IconArrowsExchange size={18} aria-hidden style={{ verticalAlign: -3 }} /> Shift swaps to approve
        </>
      }
      count={swaps.data.length}
    >
      <Rows label="Shift swaps to approve" rows={swaps.data} pageSize={3}>
        {swap => <SwapRow key={swap._id} swap={swap} check={checks.of(swap._id)} list={swaps} />}
      </Rows>
    </PageCard>
  );
}
