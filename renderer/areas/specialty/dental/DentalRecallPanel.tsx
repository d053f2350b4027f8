import { Button, Group, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { Enrolment } from '#areas/departments/services/enrolment';
import { referralStatusStyle } from '#areas/referrals/vocabulary';
import { formatDay, today, toIsoDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { isActiveReferral } from '../shared/oncologyReferral';
import { ReferToOncologyDialog } from '../shared/ReferToOncologyDialog';
import { useOncologyPathway } from '../shared/useOncologyPathway';
import {
  isBooked,
  nextReview,
  RECALL_INTERVALS,
  type RecallState,
  recallAfter,
  recallNote,
  recallNotes,
  recallOn,
  recallState,
} from './recallRules';

interface DentalRecallPanelProps {
  departmentId: string;
  enrolment: Enrolment;
  canEdit: boolean;
  /** What stands above it, and is higher or lower once it has come. */
  above: LoadedState<unknown>;
  onChanged: () => void;
}

const COLORS: Readonly<Record<RecallState, string>> = {
  Overdue: 'critical',
  'Due this week': 'warning',
  Scheduled: 'info',
};

/** When the patient comes again, and how far a suspicion of cancer has got. */
export const DentalRecallPanel = (props: DentalRecallPanelProps) => (
  <>
    <Recall {...props} />
    <OralCancerPathway {...props} />
  </>
);

function Recall({ departmentId, enrolment, canEdit, above, onChanged }: DentalRecallPanelProps) {
  const [day, setDay] = useState('');
  const [note, setNote] = useState('');
  useUnsaved(day !== '' || note.trim() !== '');
  const followUps = useLoaded({
    choice: [departmentId, enrolment._id],
    load: signal => departmentWorkspaceService.listFollowUps(departmentId, enrolment._id, signal),
    changes: ['enrolments'],
  });
  const plan = useAction(
    async (dueAt: string) => {
      await departmentWorkspaceService.createFollowUp(departmentId, enrolment._id, {
        dueAt,
        type: 'visit',
        notes: recallNotes(note),
      });
      return { day, note };
    },
    {
      reload: followUps,
      done: 'Recall scheduled.',
      failed: 'Could not schedule the recall.',
      onDone: sent => {
        // What was typed meanwhile is for the next recall.
        if (sent.day === day) setDay('');
        if (sent.note === note) setNote('');
        onChanged();
      },
    },
  );
  const came = useAction(
    (id: string) => departmentWorkspaceService.updateFollowUp(departmentId, enrolment._id, id, 'done'),
    { reload: followUps, done: 'Review done.', onDone: onChanged },
  );
  const planned = followUps.data ?? [];
  const next = nextReview(planned);
  const state = next && recallState(next.dueAt);
  return (
    <PageCard title="Recall" tools={state && <Tag color={COLORS[state]}>{state}</Tag>}>
      <ActionError of={plan} />
      <ActionError of={came} />
      <Loaded from={followUps} failed="The recalls could not be loaded.">
        {() => (
          <Text mb="sm">
            {next ? (
              <>
                Next review <b>{formatDay(next.dueAt)}</b>
                {recallNote(next.notes)}{' '}
                {canEdit && toIsoDay(new Date(next.dueAt)) <= today() && (
                  <Button
                    size="compact-xs"
                    variant="light"
                    loading={came.busy}
                    onClick={() => came.run(next._id)}
                  >
                    Came today
                  </Button>
                )}
              </>
            ) : (
              'No recall scheduled.'
            )}
          </Text>
        )}
      </Loaded>
      {canEdit && (
        <Below of={[above, followUps]}>
          <Group gap={6} mb="xs">
            {RECALL_INTERVALS.map(({ months, label }) => (
              <Button
                key={months}
                size="xs"
                variant="default"
                disabled={plan.busy || isBooked(planned, recallAfter(months))}
                onClick={() => plan.run(recallAfter(months))}
              >
                {label}
              </Button>
            ))}
          </Group>
          <Group gap={6} mb="xs" wrap="nowrap">
            <DateInput
              size="xs"
              aria-label="Custom recall date"
              min={today()}
              max=""
              value={day}
              onChange={event => setDay(event.target.value)}
            />
            <Button
              flex="none"
              size="xs"
              variant="default"
              disabled={!day || plan.busy}
              onClick={event => {
                if (!holdsRefusedEntry(event.currentTarget.parentElement!)) void plan.run(recallOn(day));
              }}
            >
              Schedule date
            </Button>
          </Group>
          <TextInput
            size="xs"
            mb="xs"
            aria-label="Recall note"
            placeholder="Recall note (optional)"
            maxLength={300}
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
          />
          <Text size="xs" c="dimmed">
            A recall is a department follow-up; the Register lists this patient as recall-due once it falls
            due.
          </Text>
        </Below>
      )}
    </PageCard>
  );
}

const REASON = 'Suspicious oral mucosal lesion — ? malignancy; please assess. Referred from Dental.';

function OralCancerPathway({ departmentId, enrolment, canEdit, onChanged }: DentalRecallPanelProps) {
  const [isOpen, setIsOpen] = useState(false);
  const pathway = useOncologyPathway(departmentId, enrolment.patientId);
  const { department, referrals = [] } = pathway.data ?? {};
  const referral = referrals.find(isActiveReferral) ?? referrals[0];
  const state = referral && referralStatusStyle(referral.status);
  return (
    <PageCard title="Oral-cancer pathway">
      <Loaded from={pathway} failed="Nobody could tell whether this patient was referred to Oncology.">
        {() => (
          <Text size="sm" mb="sm">
            {referral && state ? (
              <>
                Oncology referral: <Tag color={state.color}>{referral.status.replaceAll('_', ' ')}</Tag>{' '}
                {[referral.referralNumber, formatDay(referral.sentAt)].filter(Boolean).join(' · ')}
              </>
            ) : (
              'No oncology referral for this patient.'
            )}
          </Text>
        )}
      </Loaded>
      {canEdit && (
        <Button
          size="xs"
          variant="light"
          disabled={!department}
          title={
            pathway.data && !department ? 'This facility has no Oncology department to refer to.' : undefined
          }
          onClick={() => setIsOpen(true)}
        >
          {pathway.loading
            ? 'Checking Oncology…'
            : !department
              ? 'Refer to Oncology'
              : referral
                ? 'Refer to Oncology again'
                : 'Refer to Oncology (suspected oral malignancy)'}
        </Button>
      )}
      <Text size="xs" c="dimmed" mt="xs">
        Flag a suspicious mucosal lesion for oncology assessment — reuses the cross-department referral.
      </Text>
      {isOpen && department && (
        <ReferToOncologyDialog
          departmentId={departmentId}
          enrolment={enrolment}
          department={department}
          reason={REASON}
          reasonShort="Suspected oral malignancy"
          placeholder="Describe the suspicious lesion and why oncology assessment is needed…"
          hint="This raises an internal, urgent referral to Oncology. You can edit the reason before sending."
          onClose={() => setIsOpen(false)}
          onDone={() => {
            setIsOpen(false);
            void pathway.reload();
            onChanged();
          }}
        />
      )}
    </PageCard>
  );
}
