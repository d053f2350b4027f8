/*
 * Shows how many of the nurse's tasks are completed and, below that, one line each for rounding
 * and for drug rounds. All three are worked out from the same tasks on each render. While no
 * rounding or no drug rounds are found among them, the line offers a button to create them; the
 * reload after that action brings in the new tasks, and the button gives way to the summary. Both
 * buttons need an active shift with a date and a type.
 */
import { Button, Group, Progress, Select, Text, Title } from '@mantine/core';
import { useState } from 'react';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { counted } from '#core/display/counts';
import { lengthText } from '#core/display/lengths';
import { serverNow } from '#core/http/serverTime';
import { formatTime } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import type { ActiveShift } from '../services/activeShift';
import { taskProgress } from './nurseTasks';
import { drugRoundOutcome, drugRoundsOf, roundingOf, roundingOutcome } from './rounds';

interface ShiftProgressCardProps {
  tasks: readonly ClinicalTask[];
  /**
   * May be undefined: progress and rounds are still shown then, but both buttons are disabled and
   * their title says why.
   */
  shift: ActiveShift | undefined;
  reload: { reload: () => Promise<void> };
}

const NO_SHIFT = 'Needs an active shift assignment';
/**
 * The Select works with text values, so the interval is kept as text and turned into a number only
 * when rounding starts.
 */
const INTERVALS = ['60', '120', '30'].map(value => ({ value, label: `${value}m` }));

/**
 * Takes a time in milliseconds and gives the distance in minutes. A round 90 minutes ahead has
 * left = 90 and reads "in" with the length of 90; one 15 minutes past has left = -15, and the sign
 * is turned so that the length of 15 stands before "late". Exactly now counts as "in".
 */
const nextText = (next: number) => {
  const left = (next - serverNow().getTime()) / 60_000;
  return `next ${formatTime(next)} (${left < 0 ? `${lengthText(-left)} late` : `in ${lengthText(left)}`})`;
};

/** How far she is, and the rounds of her shift. */
export function ShiftProgressCard({ tasks, shift, reload }: ShiftProgressCardProps) {
  // Holds the choice until rounding starts; afterwards the line shows the interval found in the
  // tasks, not this one.
  const [every, setEvery] = useState('60');
  const { total, completed } = taskProgress(tasks);
  // Without tasks the division would give NaN, so the bar stands at 0. Two of three completed give
  // 67.
  const percentage = total === 0 ? 0 : Math.round((completed / total) * 100);
  // Both are derived from the tasks and not remembered from a button press, so rounds that already
  // exist are also recognised after the card is opened anew.
  const rounding = roundingOf(tasks);
  const rounds = drugRoundsOf(tasks);
  // Becomes undefined unless the shift is active and has both date and type. Both buttons are
  // disabled without it, and both requests are built from it.
  const own =
    shift?.isActive && shift.shiftDate && shift.shiftType
      ? { shiftDate: shift.shiftDate, shiftType: shift.shiftType }
      : undefined;
  // The assertion on own holds because the button is disabled while own is undefined; a second
  // caller would need the same check. The interval goes both into the request and into
  // roundingOutcome, so the message speaks of the interval that was asked for.
  const start = useAction(
    async () =>
      roundingOutcome(await clinicalTasksService.startMyRounding(own!, Number(every)), Number(every)),
    { reload, done: text => text, failed: 'Could not start rounding' },
  );
  // What drugRoundOutcome returns is passed on unchanged as the success text, just as with
  // rounding above.
  const build = useAction(
    async () => drugRoundOutcome({ ...(await medicationOrdersService.generateMyDrugRounds(own)) }),
    { reload, done: text => text, failed: 'Could not build drug rounds' },
  );
  // The two actions have their own errors and busy flags, so one can run or fail while the other
  // stays usable.
  return (
    <section className="nt-shift" aria-label="Shift Progress">
      <ActionError of={start} />
      <ActionError of={build} />
      {/* Three low lines beside the figures: the work of the shift begins below. */}
      <div className="nt-lines">
        <Group gap="xs">
          <Title order={3} fz="xs">
            Shift Progress
          </Title>
          <Progress
            w={72}
            value={percentage}
            color={percentage === 100 ? 'green' : 'blue'}
            aria-label="Tasks completed"
          />
          <Text size="xs" title={`${percentage}% Completed · ${total - completed} remaining`}>
            {`${completed} / ${total} Tasks`}
            {percentage === 100 && ' · All caught up!'}
          </Text>
        </Group>
        {rounding ? (
          <Text size="xs">
            {[
              `Rounding ${rounding.every ? `every ${rounding.every}m` : 'in progress'}`,
              nextText(rounding.next),
              `${rounding.count} open`,
            ].join(' · ')}
          </Text>
        ) : (
          <Group gap="xs" justify="space-between" wrap="nowrap">
            <Text size="xs">Rounding not started</Text>
            <Select
              aria-label="Every"
              size="xs"
              w={70}
              ml="auto"
              classNames={{ input: 'nt-every' }}
              allowDeselect={false}
              data={INTERVALS}
              value={every}
              disabled={start.busy}
              onChange={value => setEvery(value ?? '60')}
            />
            <Button
              size="compact-xs"
              variant="default"
              disabled={!own || start.busy}
              title={own ? 'Create a rounding task for each occupied bed you cover' : NO_SHIFT}
              onClick={() => start.run()}
            >
              {start.busy ? 'Starting…' : 'Start rounding'}
            </Button>
          </Group>
        )}
        {rounds ? (
          <Text size="xs">
            {[
              'Drug rounds listed',
              nextText(rounds.next),
              `${counted(rounds.count, 'round')}, ${counted(rounds.doses, 'dose')}`,
            ].join(' · ')}
          </Text>
        ) : (
          <Group gap="xs" justify="space-between" wrap="nowrap">
            <Text size="xs">Drug rounds not listed</Text>
            <Button
              size="compact-xs"
              variant="default"
              disabled={!own || build.busy}
              title={own ? 'Build the drug rounds for this shift from the MAR' : NO_SHIFT}
              onClick={() => build.run()}
            >
              {build.busy ? 'Building…' : 'Build drug rounds'}
            </Button>
          </Group>
        )}
      </div>
    </section>
  );
}
