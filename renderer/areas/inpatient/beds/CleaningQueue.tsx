/*
 * Lists the beds that wait for cleaning and lets whoever is allowed mark them clean. A click
 * travels from CleaningItem through a handler that never changes to the latest `complete`, which
 * asks first if a terminal clean is due and then runs markClean through useAction. One clock
 * reading is shared by the whole list, so urgency and waiting times move on together.
 */
import { Button } from '@mantine/core';
import { memo, useCallback, useEffect, useRef } from 'react';
import { narrowLength } from '#core/display/lengths';
import { isForbidden } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useMinute } from '#ui/data/useMinute';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { cleaningPriority, minutesWaiting } from './cleaningRules';
import { priority } from './queueWords';
import type { BedsState } from './useBedsPage';

async function markClean(bed: Bed, isTerminalDone: boolean): Promise<unknown> {
  try {
    // The `await` matters: returning the bare promise would leave the try block before it is
    // rejected, and the catch below would not see the error.
    return await bedManagementService.completeCleaning(bed.id, isTerminalDone, bed);
  } catch (error) {
    // Only a refusal for lack of rights gets words of its own; other errors are passed on
    // unchanged.
    if (isForbidden(error))
      throw new Error("You don't have permission to mark beds clean. Ask an administrator.");
    throw error;
  }
}

interface CleaningQueueProps {
  state: BedsState;
  /** Nobody else may say that a bed is clean. */
  mayClean: boolean;
}

/** Beds that wait for the cleaners, those that are needed most first. */
export function CleaningQueue({ state, mayClean }: CleaningQueueProps) {
  const prompt = usePrompt();
  const now = useMinute().getTime();
  // A bed made clean leaves this queue and can change what the bed list and the ward figures show,
  // so all three are named for reloading.
  const clean = useAction(markClean, {
    reload: [state.cleaning, state.beds, state.wards],
    done: 'The bed is clean again',
    failed: 'Could not mark this bed clean.',
  });
  const complete = async (bed: Bed) => {
    // A missing flag counts as an ordinary clean. An ordinary bed gives isTerminal false, so
    // isSure is true without a question and run(bed, false) follows. With terminalClean true the
    // question comes first: a yes leads to run(bed, true), a no sends nothing.
    const isTerminal = bed.terminalClean === true;
    const isSure =
      !isTerminal ||
      (await prompt.confirm({
        title: `Was the terminal clean of ${bed.bedNumber} done?`,
        message: 'An infectious patient lay there. The next one is safe only after a terminal clean.',
        confirmLabel: 'Terminal clean done',
        cancelLabel: 'Not yet',
      }));
    if (isSure) void clean.run(bed, isTerminal);
  };
  // `complete` is a new function on each render, and passing it down would defeat the memo of the
  // items. They get the fixed onComplete instead, which looks up the current function here at the
  // moment of the click.
  const latest = useRef(complete);
  // Has no dependency list on purpose: it runs after each render, so the ref does not hold on to
  // an outdated `complete`.
  useEffect(() => {
    latest.current = complete;
  });
  const onComplete = useCallback((bed: Bed) => void latest.current(bed), []);
  return (
    <PageCard title="Cleaning" count={state.cleaning.data?.length} flush>
      <ActionError of={clean} />
      <Loaded
        from={state.cleaning}
        failed="The cleaning queue could not be loaded."
        empty="No bed waits for cleaning"
      >
        {beds => (
          <SteadyList as="div">
            {beds.map(bed => (
              <CleaningItem
                key={bed.id}
                bed={bed}
                now={now}
                isRunning={clean.running?.[0].id === bed.id}
                busy={clean.busy}
                onComplete={mayClean ? onComplete : undefined}
              />
            ))}
          </SteadyList>
        )}
      </Loaded>
    </PageCard>
  );
}

interface CleaningItemProps {
  bed: Bed;
  /**
   * Comes in as a property, so that a new minute redraws the memoized item; a clock read inside
   * would not.
   */
  now: number;
  isRunning: boolean;
  /**
   * True while some bed is being marked, whichever it is, so the buttons of all items are disabled
   * together. isRunning is true only for the bed concerned and changes its label.
   */
  busy: boolean;
  /**
   * Left out when the user may not mark beds clean; the item then has no button.
   */
  onComplete?: (bed: Bed) => void;
}

/** The queue may be long, and the page around it draws anew with whatever of it arrives. */
const CleaningItem = memo(function CleaningItem({
  bed,
  now,
  isRunning,
  busy,
  onComplete,
}: CleaningItemProps) {
  const urgency = cleaningPriority(bed, now);
  // Undefined leaves the departure out of the line. The check is against undefined and not for
  // truth, so a wait of 0 minutes is still shown.
  const minutes = minutesWaiting(bed, now);
  return (
    <article className={`bw-task bw-cleaning-item bw-cleaning-${urgency}`}>
      <div className="bw-task-head">
        <strong>{bed.bedNumber}</strong>
        <Tag color={priority.color(urgency)}>{urgency.toUpperCase()}</Tag>
        {onComplete && (
          <Button
            size="compact-sm"
            variant="default"
            ml="auto"
            disabled={busy}
            onClick={() => onComplete(bed)}
          >
            {isRunning ? 'Completing...' : 'Mark Complete'}
          </Button>
        )}
      </div>
      <p className="bw-detail">
        {bed.wardName} · {String(bed.floor || '—')}
        {bed.building ? ` · ${bed.building}` : ''}
        {minutes !== undefined && ` · Departed ${narrowLength(minutes)} ago`}{' '}
        {bed.terminalClean === true && <Tag color="warning">Terminal Clean</Tag>}
      </p>
    </article>
  );
});
