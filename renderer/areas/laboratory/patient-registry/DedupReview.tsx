/*
 * Draws the queue of doubtful registrations and lets a reviewer settle each one by linking it to a
 * known patient, creating a new one or rejecting it. The tasks come in as loaded state from the
 * parent, and both actions name that state as what to reload, so the list here keeps no copy of
 * its own. Every decision passes through a confirmation first, and the service is called only
 * after a yes. The text returned by an action is what its done option hands on as the message.
 */
import { Button, Group, Text } from '@mantine/core';
import { dateOnly, formatDateTime, formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SteadyList } from '#ui/table/SteadyList';
import { type DedupReviewTask, patientIndexService } from '../services/patientIndexService';
import { CandidateList } from './CandidateList';
import { candidateText, DEDUP_REVIEW_STATUSES } from './registryRules';

/**
 * Joins the name parts that are there: only a last name gives "Kila", and with neither part, or no
 * demographics at all, the fallback keeps titles and labels from being blank.
 */
const personOf = ({ demographics = {} }: DedupReviewTask) =>
  [demographics.firstName, demographics.lastName].filter(Boolean).join(' ') || 'Unnamed person';

/**
 * Absent or empty facts drop out in the filter, so joining them leaves no doubled separators. With
 * only a gender and a village known, the result has two entries, in the order written here.
 */
const factsOf = ({ demographics = {} }: DedupReviewTask) =>
  [
    demographics.dateOfBirth && `DOB ${formatDay(dateOnly(demographics.dateOfBirth))}`,
    demographics.gender,
    demographics.phoneNumber,
    demographics.nationalId && `Nat. ID ${demographics.nationalId}`,
    demographics.village,
    demographics.email,
  ].filter(Boolean);

/** Registrations of which nobody could say at once whether the person is new. */
export function DedupReview({ tasks }: { tasks: LoadedState<DedupReviewTask[]> }) {
  const prompt = usePrompt();
  // One action serves both answers: with a patientId the task is linked to that record, without
  // one a new patient is created. Sharing it also means that a single busy flag covers both
  // buttons.
  const resolve = useAction(
    async (task: DedupReviewTask, patientId?: string) => {
      if (patientId) {
        // The question describes the first match, and the button passes the patientId of that same
        // first match. The two must stay in step: if another candidate could be chosen, name and
        // facts would have to be looked up by patientId, or the reviewer would confirm one person
        // and link another.
        const [best] = task.matches ?? [];
        const name = best?.name ?? 'this patient';
        const known = best ? candidateText(best) : name;
        const isSure = await prompt.confirm({
          title: `Is ${personOf(task)} the same person as ${name}?`,
          // Two people often share a name.
          message: `Registered now: ${[personOf(task), ...factsOf(task)].join(' · ')}. Known already: ${known}. Everything is then written into one record, and cannot be parted again.`,
          confirmLabel: 'Same person',
          cancelLabel: 'Go back',
        });
        // Going back returns an empty text before any request is sent, so the task stays as it was
        // and there is no success message to show.
        if (!isSure) return '';
        await patientIndexService.resolveDedupReview(task.id, { action: 'link', patientId });
        return 'Linked to existing patient';
      }
      // Creating is asked about as well, because a wrong answer here splits one person's allergies
      // and results over two records.
      const isNew = await prompt.confirm({
        title: `Register ${personOf(task)} as a new patient?`,
        message:
          'There are two records then. If it is the same person after all, allergies and results known in one are missing in the other.',
        confirmLabel: 'Create new patient',
        cancelLabel: 'Go back',
      });
      if (!isNew) return '';
      await patientIndexService.resolveDedupReview(task.id, { action: 'create' });
      return 'New patient created';
    },
    { done: text => text, failed: 'Failed to resolve', reload: tasks },
  );
  // Kept apart from resolve because it calls another service method and has its own failure text;
  // each action has its own ActionError above the list.
  const reject = useAction(
    async (task: DedupReviewTask) => {
      const isSure = await prompt.confirm({
        title: `Reject the registration of ${personOf(task)}?`,
        message: 'Nobody is registered then.',
        confirmLabel: 'Reject registration',
        cancelLabel: 'Go back',
        danger: true,
      });
      if (!isSure) return '';
      // The second argument is a fixed note; the reviewer is not asked for a reason.
      await patientIndexService.rejectDedupReview(task.id, 'Rejected from MPI review');
      return 'Registration rejected';
    },
    { done: text => text, failed: 'Failed to reject', reload: tasks },
  );
  // While either action runs, the buttons of all tasks are disabled, not just those of the task
  // concerned, so no second decision can be started from the list meanwhile.
  const isBusy = resolve.busy || reject.busy;
  return (
    <>
      <ActionError of={resolve} />
      <ActionError of={reject} />
      <Loaded
        from={tasks}
        failed="Failed to load review queue"
        empty="No dedup review tasks. Ambiguous walk-in registrations land here."
      >
        {rows => (
          <SteadyList as="div" className="ed-stack">
            {rows.map(task => {
              // The defaults let a task without matches or status still be drawn: the candidate
              // list is then empty and the button for linking is left out, while creating and
              // rejecting stay possible.
              const { matches = [], status = '' } = task;
              const [best] = matches;
              // A status that the vocabulary does not know counts as pending, so such a task stays
              // open to a decision instead of being stuck. For example, "resolved_new" is known
              // and not pending, so its buttons go; an empty status is drawn with the pending
              // badge and keeps them.
              const isPending = !DEDUP_REVIEW_STATUSES.has(status) || status === 'pending';
              return (
                <section key={task.id} className="ed-card" aria-label={personOf(task)}>
                  <Group gap="sm">
                    <DEDUP_REVIEW_STATUSES.Badge of={isPending ? 'pending' : status} />
                    <b>{personOf(task)}</b>
                    <Text size="sm" c="gray.7">
                      {factsOf(task).join(' · ')}
                    </Text>
                    <Text size="xs" c="dimmed" ml="auto">
                      {formatDateTime(task.createdAt)}
                    </Text>
                  </Group>
                  <div>
                    <Text size="sm">Possible matches:</Text>
                    <CandidateList candidates={matches} />
                  </div>
                  {task.resolutionNotes && (
                    <Text size="sm" c="dimmed">
                      {task.resolutionNotes}
                    </Text>
                  )}
                  {isPending && (
                    <Group gap="xs">
                      {best && (
                        <Button
                          size="xs"
                          disabled={isBusy}
                          onClick={() => void resolve.run(task, best.patientId)}
                        >
                          Same person — use {best.name}
                        </Button>
                      )}
                      <Button
                        size="xs"
                        variant="default"
                        disabled={isBusy}
                        onClick={() => void resolve.run(task)}
                      >
                        Different person — create new
                      </Button>
                      <Button
                        size="xs"
                        variant="default"
                        c="red.7"
                        ml="auto"
                        disabled={isBusy}
                        onClick={() => void reject.run(task)}
                      >
                        Reject
                      </Button>
                    </Group>
                  )}
                </section>
              );
            })}
          </SteadyList>
        )}
      </Loaded>
    </>
  );
}
