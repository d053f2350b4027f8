/*
 * Lays out what a person has to do with their shifts: the next one with its clock on top, then
 * swaps, on-call days, open shifts and leave beside the upcoming shifts by week. useMyShifts
 * supplies the data and a reload that the clock, the dialogs and the open shifts share. The clock
 * is shared too, by the next shift and the actions of each line. One state says which of the swap,
 * call-off and unavailable dialogs is open.
 */
import { Button } from '@mantine/core';
import { IconCalendarOff } from '@tabler/icons-react';
import { useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionErrors } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { type RosterShift, rosterService, type ShiftSwap } from '../../services/rosterService';
import { CallOffDialog } from './CallOffDialog';
import { NextShift, NextShiftToCome, NoNextShift } from './NextShift';
import { OnCallDays } from './OnCallDays';
import { OpenShifts } from './OpenShifts';
import { ComingLeave } from './OwnLeave';
import { withReasons } from './rosterRefusals';
import { ShiftActions } from './ShiftActions';
import { ShiftHistory } from './ShiftHistory';
import { ShiftLine } from './ShiftLine';
import { SwapAnswers, SwapHistory } from './SwapAnswers';
import { SwapRequestDialog } from './SwapRequestDialog';
import {
  byWeek,
  dayOf,
  formatHours,
  rosteredHours,
  shiftColour,
  shiftName,
  shiftPlace,
  shiftTimes,
} from './shiftRules';
import { waitingSwapOf } from './swapRules';
import { UnavailableDialog } from './UnavailableDialog';
import { useClock } from './useClock';
import { useMyShifts } from './useMyShifts';
import './my-shifts.css';

interface MyShiftsPageProps {
  user: StoredSessionUser;
  /** Shows the day of a shift on a calendar, where there is one. */
  onShowDay?: (shift: RosterShift) => void;
  /**
   * Handed on to useClock; the page does not call it itself.
   */
  onClockedOut?: () => void;
}

/**
 * Swap and callOff carry the shift they are about, unavailable has none. As one union, neither of
 * the first two can be open without its shift, and no two of the three are open at once.
 */
type Open = { dialog: 'swap' | 'callOff'; shift: RosterShift } | { dialog: 'unavailable' };

/** Everything that somebody does about their own shifts: the clock, swaps, absences and open shifts. */
export function MyShiftsPage({ user, onShowDay, onClockedOut }: MyShiftsPageProps) {
  const mine = useMyShifts(user);
  const { now, next, upcoming, asked, reload } = mine;
  // Until the roster has loaded, the clock gets an empty list. It is made once, here, so the next
  // shift and the lines below agree on what is being clocked.
  const clock = useClock({ shifts: mine.roster.data ?? [], reload, onClockedOut });
  // One action serves all lines: while a withdrawal runs, the actions of each shift are handed
  // disabled, not just those of the shift concerned.
  const withdraw = useAction((swap: ShiftSwap) => withReasons(() => rosterService.withdrawSwap(swap._id)), {
    reload: mine,
    done: 'Swap request withdrawn. You keep the shift.',
  });
  // Undefined means that none is open. A dialog is mounted only while it is open, so opening it
  // again starts with fresh component state.
  const [open, setOpen] = useState<Open>();
  const close = () => setOpen(undefined);

  // One row of the list, used as the callback of shifts.map below. The mark and showsOpening
  // compare by identity: next has to be the very object that is in upcoming, since a copy with the
  // same _id would leave its row unmarked.
  const line = (shift: RosterShift) => {
    // Missing parts are dropped before joining, here and in under, so a shift without times or
    // notes leaves no stray space or dot.
    const name = [shiftName(shift), shiftTimes(shift)].filter(Boolean).join(' ');
    return (
      <ShiftLine
        key={shift._id}
        day={dayOf(shift)}
        shift={name}
        colour={shiftColour(shift)}
        under={[shiftPlace(shift), shift.roleRequired, formatHours(rosteredHours(shift)), shift.notes]
          .filter(Boolean)
          .join(' · ')}
        marked={shift === next}
        onShowDay={onShowDay && (() => onShowDay(shift))}
      >
        <ShiftActions
          shift={shift}
          now={now}
          clock={clock}
          waiting={waitingSwapOf(shift._id, asked)}
          disabled={withdraw.busy}
          showsOpening={shift === next}
          onSwap={() => setOpen({ dialog: 'swap', shift })}
          onCallOff={() => setOpen({ dialog: 'callOff', shift })}
          onWithdraw={swap => void withdraw.run(swap)}
        />
      </ShiftLine>
    );
  };

  // Without a next shift, the top says that there is none only once the roster has data. While it
  // loads, a placeholder holds the room, and after a failed load without data nothing stands
  // there. The count is careful in the same way: it is left out without data or when onlyOwn is
  // set, so that no misleading 0 appears.
  return (
    <>
      <ActionErrors of={[clock, withdraw]} />
      {next && <NextShift shift={next} now={now} clock={clock} />}
      {!next && (mine.roster.data ? <NoNextShift /> : mine.roster.loading && <NextShiftToCome />)}
      <Below of={[mine.roster]}>
        <div className="mys-page">
          <div className="mys-aside">
            {mine.isThere ? (
              <>
                <NoticeRoom name="Waiting for you" awaited={mine.swaps.loading}>
                  <SwapAnswers mine={mine} />
                </NoticeRoom>
                <OnCallDays />
                <OpenShifts offers={mine.offers} reload={reload} />
                <SwapHistory mine={mine} />
                <ComingLeave user={user} />
              </>
            ) : (
              <SkeletonRows rows={4} />
            )}
          </div>
          <div className="mys-main">
            <PageCard
              title="Upcoming shifts"
              count={mine.roster.data && !mine.roster.onlyOwn ? upcoming.length : undefined}
              flush
              tools={
                <Button
                  size="xs"
                  variant="default"
                  leftSection={<IconCalendarOff size={16} />}
                  onClick={() => setOpen({ dialog: 'unavailable' })}
                >
                  Report unavailable
                </Button>
              }
            >
              <Loaded
                from={mine.roster}
                failed="Your shifts could not be loaded."
                empty="No shifts are published for you in the next six weeks"
                isEmpty={() => upcoming.length === 0}
              >
                {() =>
                  byWeek(upcoming, now).map(({ label, sum, shifts }) => (
                    <section key={label} aria-label={label}>
                      <h4 className="mys-week">
                        {label} <small>{sum}</small>
                      </h4>
                      <ul className="mys-list">{shifts.map(line)}</ul>
                    </section>
                  ))
                }
              </Loaded>
            </PageCard>
            <ShiftHistory />
          </div>
        </div>
      </Below>
      {clock.dialog}
      {open?.dialog === 'swap' && (
        <SwapRequestDialog shift={open.shift} ownIds={mine.ownIds} reload={reload} onClose={close} />
      )}
      {open?.dialog === 'callOff' && <CallOffDialog shift={open.shift} reload={reload} onClose={close} />}
      {open?.dialog === 'unavailable' && <UnavailableDialog reload={reload} onClose={close} />}
    </>
  );
}
