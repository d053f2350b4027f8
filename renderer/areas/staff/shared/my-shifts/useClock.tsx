import { type ReactNode, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { type RosterShift, rosterService } from '../../services/rosterService';
import { needsHandover, toldInPerson, withReasons } from './rosterRefusals';
import { describeShift } from './shiftRules';

/** How somebody is asked who leaves a ward shift without having handed it over. */
export interface HandoverQuestion {
  title: string;
  message: string;
  label: string;
}

/** For those who have no handover of their own to record. */
const HANDED_OVER_IN_PERSON: HandoverQuestion = {
  title: 'No handover recorded for this shift',
  message:
    'A ward shift is normally handed over before clocking out. If you handed over in person, clock out anyway and say so — it is recorded with your clock-out.',
  label: 'How was the shift handed over?',
};

type Way = 'in' | 'out';
const TIMES = { in: 'clockInAt', out: 'clockOutAt' } as const;

const isRecorded = async (way: Way, { _id }: RosterShift) =>
  Boolean((await rosterService.getAttendanceForSlot(_id))?.[TIMES[way]]);

interface ClockOptions {
  /** The own shifts, as the roster has them by now. */
  shifts: readonly RosterShift[];
  reload: () => Promise<void>;
  question?: HandoverQuestion;
  onClockedOut?: () => void;
}

export interface Clock {
  clockIn: (shift: RosterShift) => void;
  clockOut: (shift: RosterShift) => void;
  busy: boolean;
  /** Which shift is being clocked. */
  runningId: string;
  error: string;
  clearError: () => void;
  /** The question that stands open; draw it on the page. */
  dialog: ReactNode;
}

/** Clocking in and out, with the question that a missing handover brings. */
export function useClock(options: ClockOptions): Clock {
  const { shifts, reload, question = HANDED_OVER_IN_PERSON, onClockedOut } = options;
  const [unhanded, setUnhanded] = useState<RosterShift>();
  const [last, setLast] = useState<{ way: Way; id: string }>();
  const action = useAction(
    async (way: Way, shift: RosterShift) => {
      setLast({ way, id: shift._id });
      const isDone = () => isRecorded(way, shift);
      if (way === 'in') {
        await toldInPerson('your clock-in', () => rosterService.clockIn(shift._id), isDone);
        return 'Clocked in.';
      }
      try {
        await toldInPerson('your clock-out', () => rosterService.clockOut(shift._id), isDone);
      } catch (error) {
        if (!needsHandover(error)) throw error;
        setUnhanded(shift);
        return '';
      }
      onClockedOut?.();
      return 'Clocked out.';
    },
    { reload: { reload }, done: said => said, failed: 'Could not record that.' },
  );
  // What failed without an answer may have arrived: the roster shows it once the line is back.
  const hasArrived =
    last !== undefined && Boolean(shifts.find(({ _id }) => _id === last.id)?.attendance?.[TIMES[last.way]]);
  return {
    clockIn: shift => void action.run('in', shift),
    clockOut: shift => void action.run('out', shift),
    busy: action.busy,
    runningId: action.running?.[1]._id ?? '',
    error: hasArrived ? '' : action.error,
    clearError: action.clearError,
    dialog: unhanded && (
      <ReasonDialog
        title={question.title}
        sub={describeShift(unhanded)}
        message={question.message}
        label={question.label}
        confirmLabel="Clock out anyway"
        danger
        done="Clocked out."
        reload={{ reload }}
        onConfirm={async reason => {
          await withReasons(() => rosterService.clockOut(unhanded._id, { override: true, reason }));
          onClockedOut?.();
        }}
        onClose={() => setUnhanded(undefined)}
      />
    ),
  };
}
