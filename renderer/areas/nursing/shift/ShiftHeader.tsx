/*
 * Draws the top of a nurse's shift page: ward and hours, the figures of the moment, and buttons
 * for handover and the medicine round. Everything is worked out anew on each render from the shift
 * in `mine`, the task list and a clock that ticks by the minute; nothing is stored here. The bed
 * figures need a known, active shift, while the task figures stand without one and show a dash
 * until the tasks arrive.
 */
import { Button } from '@mantine/core';
import { IconArrowsExchange, IconPill } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { counted } from '#core/display/counts';
import { formatTime } from '#core/kit/dates';
import { useMinute } from '#ui/data/useMinute';
import { PageHeader } from '#ui/page/PageHeader';
import { isPlace } from '../services/activeShift';
import type { MyPatientsResult } from '../services/myPatients';
import { dueAtOf, isLateTask, normalizeTaskType, taskProgress } from '../tasks/nurseTasks';
import { hasLateMedicine } from './dueWork';
import { shiftLine } from './shiftTexts';

/**
 * React would write a false `data-late` out as "false", and a style that asks only for the
 * attribute would still match, so false becomes undefined and the attribute goes.
 */
const Figure = ({ name, late, children }: { name: string; late?: boolean; children: ReactNode }) => (
  <div data-late={late || undefined}>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
);

interface ShiftHeaderProps {
  mine: MyPatientsResult | undefined;
  /** Undefined while nobody knows them. */
  tasks: readonly ClinicalTask[] | undefined;
  /** Nothing begins while she has no shift to hand over. */
  handover: { label: string; begin?: () => void };
  onRound: () => void;
}

/** Where she works until when, how far she is, and the two things that a shift is made of. */
export function ShiftHeader({ mine, tasks, handover, onRound }: ShiftHeaderProps) {
  const shift = mine?.active;
  const { total, completed } = taskProgress(tasks ?? []);
  const now = useMinute().getTime();
  // Stays undefined while the tasks are unknown, so the figure shows a dash; a real 0 is shown as
  // 0 and not marked late.
  const late = tasks?.filter(task => isLateTask(task, now)).length;
  // The earliest due time of the rounds not completed, which may already have passed. Rounds
  // without a time drop out in `flatMap`: 14:00, none and 11:00 give 11:00.
  const rounding = tasks
    ?.filter(task => normalizeTaskType(task.type) === 'rounding' && task.status !== 'completed')
    .flatMap(task => dueAtOf(task) ?? [])
    .sort((a, b) => a - b)[0];
  const beds = shift?.beds ?? [];
  const places = beds.filter(isPlace);
  const held = places.filter(bed => bed.patientId).length;
  const doses = beds.reduce((sum, bed) => sum + bed.dosesDue, 0);
  // Counts beds, not doses: at 10:00 a bed whose three doses were due at 08:00 adds one.
  const lateDoses = beds.filter(bed => hasLateMedicine(bed, now)).length;
  const isKnown = shift !== undefined && !shift.failed;
  // An active shift names its ward even if `failed` is set, though the bed figures then stay away.
  const title = shift?.isActive ? shift.wardName : isKnown ? 'No shift now' : 'My shift';
  const detail = shift?.isActive
    ? shiftLine(shift)
    : isKnown
      ? 'You have no beds in this shift.'
      : shift && 'Your shift could not be looked up.';
  return (
    <PageHeader title={title} detail={detail}>
      {/* What comes last stands first: it takes free room, and pushes nothing aside. */}
      <dl className="ns-figures">
        {isKnown && shift.isActive && (
          <>
            <Figure name="Meds due" late={lateDoses > 0}>
              {doses}
              {lateDoses > 0 && <small> · {counted(lateDoses, 'bed')} late</small>}
            </Figure>
            {rounding !== undefined && <Figure name="Rounding">{formatTime(rounding)}</Figure>}
            <Figure name="Beds">
              {held} of {places.length}
            </Figure>
          </>
        )}
        <Figure name="Tasks done">{tasks ? `${completed} / ${total}` : '—'}</Figure>
        <Figure name="Overdue" late={Boolean(late)}>
          {late ?? '—'}
        </Figure>
      </dl>
      <Button
        variant="default"
        leftSection={<IconArrowsExchange size={16} />}
        onClick={handover.begin}
        disabled={!handover.begin}
      >
        {handover.label}
      </Button>
      <Button leftSection={<IconPill size={16} />} onClick={onRound}>
        Medicine round
      </Button>
    </PageHeader>
  );
}
