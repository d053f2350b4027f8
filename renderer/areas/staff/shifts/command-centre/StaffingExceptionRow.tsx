/*
 * Shows one staffing exception and lets the head nurse close it as covered or as having run short.
 * Both buttons go through one action, which sends the status together with the optional note and
 * is given the page's reload. The note lives in this row until then and is reported as unsaved
 * work.
 */
import { Button, Group, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { rosterService, type StaffingException } from '../../services/rosterService';
import { dateLabel } from '../../shared/my-shifts/shiftRules';
import { codeInWords } from './commandCentreRules';

interface StaffingExceptionRowProps {
  exception: StaffingException;
  reload: () => Promise<void>;
}

/** A shift that had too few people: what became of it? */
export function StaffingExceptionRow({ exception, reload }: StaffingExceptionRowProps) {
  const { type, reason, unitName } = exception;
  const [note, setNote] = useState('');
  // A note of nothing but spaces does not count as unsaved, just as it is not sent.
  useUnsaved(note.trim() !== '');
  const resolve = useAction(
    (status: 'resolved' | 'ran_short') =>
      rosterService.resolveStaffingException(exception._id, {
        status,
        ...(note.trim() && { note: note.trim() }),
      }),
    { reload: { reload }, done: false },
  );
  // The first argument of the running call is the status, which tells which button should read
  // "Saving…" while both are disabled.
  const running = resolve.running?.[0];
  return (
    <li className="cc-row">
      <Text size="sm">
        <b>{dateLabel(exception.shiftDate)}</b> —{' '}
        {[codeInWords(type || reason), type && codeInWords(reason), unitName].filter(Boolean).join(' · ')}
      </Text>
      <ActionError of={resolve} my="xs" />
      <TextInput
        size="xs"
        my="xs"
        aria-label="Resolution note"
        placeholder="What happened? (optional)"
        value={note}
        onChange={event => setNote(event.currentTarget.value)}
      />
      <Group gap="xs">
        <Button
          size="xs"
          variant="default"
          disabled={resolve.busy}
          onClick={() => void resolve.run('resolved')}
        >
          {running === 'resolved' ? 'Saving…' : 'It was covered'}
        </Button>
        <Button
          size="xs"
          variant="default"
          disabled={resolve.busy}
          onClick={() => void resolve.run('ran_short')}
        >
          {running === 'ran_short' ? 'Saving…' : 'It ran short'}
        </Button>
      </Group>
    </li>
  );
}
