/*
 * Moves overdue tasks from one assignee to another in three steps: a plan, a prompt that names the
 * tasks, and the handing over. The workload overview feeds the list, the fields and the proposed
 * plan, which counts until the user changes a field. Submitting reads the giver's overdue tasks
 * afresh, so the prompt speaks of what is there now and not of what the plan assumed. A yes sends
 * the tasks on, and the reply is told in a toast before the dialog closes; a no leaves it open.
 */
import { Button, NumberInput, Select, Text } from '@mantine/core';
import { useState } from 'react';
import { staffService } from '#areas/staff/services/staffService';
import { asNumber, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { waitingText } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { clinicalTasksService, type Workload } from '../services/clinicalTasksService';
import { summarizeBulkTaskResult } from '../services/taskActions';
import {
  byOverdue,
  isNotBegun,
  mostToMove,
  movedText,
  moveQuestion,
  proposeRebalance,
  type Rebalance,
  rebalanceSummary,
} from './rebalanceRules';
import { WorkloadList } from './WorkloadList';
import '../shared/task-row.css';

/**
 * Cuts only the list of people. The fields below get all rows, so a person can be chosen who is
 * not among these six.
 */
const SHOWN = 6;
/**
 * Given to the two warning toasts; the success toast keeps its own time.
 */
const READING_TIME = 8000;
const MOST_BEGUN = 25;

/** What each of two people is; nothing where the directory does not answer. */
async function rolesOf(from: string, to: string): Promise<[giver: string, taker: string] | undefined> {
  // A failed lookup counts as nobody found. The roles only add to the question, so their absence
  // must not stop the move.
  const people = await staffService.getByIds([from, to]).catch(() => []);
  // An assignee id may match either the `_id` or the `userId` of a person. Mapping over the two
  // ids keeps the order giver, taker, whatever order the directory answers in.
  const [giver, taker] = [from, to].map(
    id => people.find(each => [each._id, each.userId].includes(id))?.role,
  );
  // Both roles or none: with one of them missing or empty, the question is asked without roles.
  return giver && taker ? [giver, taker] : undefined;
}

/** Gives overdue tasks of the busiest person to a lighter one. */
export function RebalanceWorkloadDialog({ onClose }: { onClose: () => void }) {
  const loads = useLoaded({ load: signal => clinicalTasksService.getOverview(undefined, signal) });
  // Stays undefined until a field is changed. From then on it holds the complete plan, and newly
  // loaded figures no longer alter it.
  const [chosen, setChosen] = useState<Rebalance>();
  const rows = loads.data ?? [];
  // Worked out at each render rather than copied into the state, so the proposal follows the
  // loaded rows for as long as nothing was chosen.
  const plan = chosen ?? proposeRebalance(rows);
  const summary = rebalanceSummary(rows, plan);
  // Each row is one person, and a move needs two. Before the rows are there this is false as well,
  // which also keeps the buttons in the foot away.
  const isEnough = rows.length >= 2;

  const prompt = usePrompt();

  const move = useAction(
    async ({ from, to, count }: Rebalance) => {
      // Nobody takes what a colleague has begun with: a few more are read, since those are left out.
      const query = { assigneeId: from, overdue: true, page: 1, limit: count + MOST_BEGUN };
      const { rows: late } = await clinicalTasksService.getAll(query);
      // May leave fewer than were asked for. With a count of 5, up to 30 tasks are read; if 27 of
      // those have been begun, 3 remain, and the prompt speaks of 3.
      const tasks = late.filter(isNotBegun).slice(0, count);
      // Ends the action before the prompt, so nobody is asked to agree to moving nothing.
      if (tasks.length === 0) throw new Error('No overdue tasks found to move.');
      // Comes from the loaded rows, not from the plan, which holds only ids. Where no row fits,
      // the question says "them".
      const assigneeName = rows.find(load => load.assigneeId === to)?.assigneeName;
      const { title, otherRole } = moveQuestion(
        tasks.length,
        assigneeName ?? 'them',
        await rolesOf(from, to),
      );
      const isSure = await prompt.confirm({
        title,
        message: (
          <>
            {otherRole}
            <ul className="tk-meant" aria-label="Tasks">
              {tasks.map(task => (
                <li key={idOf(task)}>{movedText(task)}</li>
              ))}
            </ul>
          </>
        ),
        confirmLabel: 'Move them',
        cancelLabel: 'Leave them',
      });
      // Undefined is the sign for a no. `onDone` looks for it, since the action itself ended
      // without an error.
      if (!isSure) return undefined;
      // Sends exactly the tasks the prompt has listed; they are not read again after the yes.
      return clinicalTasksService.bulkReassign(
        { taskIds: tasks.map(idOf), newAssigneeId: to },
        { assigneeName },
        tasks,
      );
    },
    {
      done: false,
      failed: 'Could not rebalance — try again.',
      onDone: (reply, waits) => {
        // Nothing was moved, so there is no toast, and the dialog stays open with its plan.
        if (reply === undefined) return;
        const { ok, message } = summarizeBulkTaskResult(reply, 'Reassigned');
        // Waiting is asked first, so a change that has yet to go through is not told as a success,
        // even where `ok` is true. In the success text a closing "3 tasks." becomes "3 overdue
        // tasks.".
        if (waits) Toast.warning(waitingText(message), READING_TIME);
        else if (ok) Toast.success(message.replace(/(tasks?)\.$/, 'overdue $1.'));
        else Toast.warning(message, READING_TIME);
        onClose();
      },
    },
  );
  // The submit handler checks `summary.ready` itself, besides the disabled button, so an
  // unfinished plan does not run however the form is submitted.
  return (
    <Dialog
      title="Rebalance workload"
      sub="Move overdue tasks off the busiest assignee onto a lighter one."
      onClose={onClose}
      busy={move.busy}
      onSubmit={() => void (summary.ready && move.run(plan))}
      foot={
        isEnough && (
          <>
            <Button variant="default" onClick={onClose} disabled={move.busy}>
              Cancel
            </Button>
            <Button type="submit" disabled={!summary.ready} loading={move.busy}>
              Reassign tasks
            </Button>
          </>
        )
      }
    >
      <ActionError of={move} />
      <Loaded
        from={loads}
        failed="The workload could not be loaded."
        skeleton={<SkeletonRows rows={4} />}
        isEmpty={() => !isEnough}
        empty={
          <Text size="sm" pb="md">
            Not enough assigned workload to rebalance — tasks sit with fewer than two people.
          </Text>
        }
      >
        {() => (
          <div className="tm-fields">
            <WorkloadList
              loads={byOverdue(rows).slice(0, SHOWN)}
              mark={load => <Role of={load} in={plan} />}
            />
            <PlanFields loads={rows} plan={plan} onChange={setChosen} />
            <Text size="sm" role="status">
              {summary.text}
            </Text>
          </div>
        )}
      </Loaded>
    </Dialog>
  );
}

function Role({ of: { assigneeId }, in: { from, to } }: { of: Workload; in: Rebalance }) {
  // The giver is looked at first, so a row gets one tag at most.
  if (assigneeId === from) return <Tag color="warning">from</Tag>;
  return assigneeId === to ? <Tag color="good">to</Tag> : null;
}

interface PlanFieldsProps {
  loads: readonly Workload[];
  plan: Rebalance;
  /**
   * Gets the whole plan, not just the changed field. Each field therefore spreads the present plan
   * and replaces its own part.
   */
  onChange: (plan: Rebalance) => void;
}

function PlanFields({ loads, plan, onChange }: PlanFieldsProps) {
  // Held at 1 or more, so that the upper limit of the number field does not fall below its lower
  // one when the giver has nothing to move or is not found. The count is kept between the two:
  // with a limit of 7, a 99 becomes 7 and a 0 becomes 1.
  const most = Math.max(1, mostToMove(loads.find(load => load.assigneeId === plan.from)));
  const option = ({ assigneeId, assigneeName }: Workload, how: string) => ({
    value: assigneeId,
    label: `${assigneeName} — ${how}`,
  });
  return (
    <>
      <Select
        label="From (overloaded)"
        allowDeselect={false}
        data={loads
          .filter(load => load.overdueTasks > 0)
          .map(load => option(load, `${load.overdueTasks} overdue`))}
        value={plan.from}
        onChange={from => onChange({ ...plan, from: from ?? '' })}
      />
      <Select
        label="To (lighter)"
        allowDeselect={false}
        data={loads
          .filter(load => load.assigneeId !== plan.from)
          .map(load => option(load, `${load.totalTasks} total`))}
        value={plan.to}
        onChange={to => onChange({ ...plan, to: to ?? '' })}
      />
      <NumberInput
        label="How many"
        min={1}
        max={most}
        clampBehavior="strict"
        allowDecimal={false}
        w={140}
        value={plan.count}
        onChange={count => onChange({ ...plan, count: Math.min(most, Math.max(1, asNumber(count) ?? 1)) })}
      />
    </>
  );
}
