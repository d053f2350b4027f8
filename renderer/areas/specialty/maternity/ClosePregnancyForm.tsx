import { Button, Group, Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { ActionError } from '#ui/data/ActionError';
import { FromItsTop } from '#ui/data/FromItsTop';
import { useAction } from '#ui/data/useAction';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';

interface ClosePregnancyFormProps {
  departmentId: string;
  enrolmentId: string;
  pregnancyId: string;
  /** The mother. */
  name: string;
  onClose: () => void;
  onSaved: () => void;
}

const OUTCOMES = [
  { value: 'terminated', label: 'Ended before birth (miscarriage, ectopic, termination)' },
  { value: 'delivered', label: 'Delivered elsewhere / not recorded here' },
];

/** A pregnancy that ended without a birth recorded here. Nobody has said how before they choose it. */
export function ClosePregnancyForm(props: ClosePregnancyFormProps) {
  const { departmentId, enrolmentId, pregnancyId, name, onClose, onSaved } = props;
  const [status, setStatus] = useState('');
  const [notes, setNotes] = useState('');
  const prompt = usePrompt();
  const close = useAction(
    () =>
      departmentWorkspaceService.closePregnancy(departmentId, enrolmentId, pregnancyId, {
        status,
        notes: notes.trim(),
      }),
    {
      done: false,
      onDone: () => {
        onSaved();
        onClose();
      },
    },
  );
  const guard = useUnsaved((status !== '' || notes !== '') && !close.busy);
  const ask = async () => {
    const outcome = OUTCOMES.find(({ value }) => value === status)?.label;
    const isSure = await prompt.confirm({
      title: `Close the pregnancy of ${name}?`,
      message: `${outcome}.\n\nHer antenatal contacts end, and she leaves the board.`,
      confirmLabel: 'Close pregnancy',
      danger: true,
    });
    if (isSure) void close.run();
  };
  return (
    <PageCard title="Close pregnancy">
      <FromItsTop />
      <ActionError of={close} />
      <Select
        label="Outcome"
        placeholder="Choose what happened"
        data={OUTCOMES}
        value={status || null}
        onChange={next => setStatus(next ?? '')}
        mb="sm"
      />
      <TextInput
        aria-label="What happened"
        placeholder="What happened"
        value={notes}
        onChange={event => setNotes(event.currentTarget.value)}
        mb="md"
      />
      <Group justify="flex-end" gap="xs">
        <Button {...LEAVES_FORM} variant="default" disabled={close.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
        <Button
          color="red"
          loading={close.busy}
          disabled={!status || notes.trim().length < 3}
          onClick={() => void ask()}
        >
          Close pregnancy
        </Button>
      </Group>
    </PageCard>
  );
}
