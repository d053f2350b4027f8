/*
 * Renders one expiring or expired competency as a row, with a small form that opens in place to
 * renew it. Confirming grants the same competency again, from today until the day entered, and the
 * list's reload is handed to the action. While that runs, both buttons of the form are disabled,
 * so it can be neither sent twice nor closed.
 */
import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { DateInput } from '#ui/inputs/DateInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { type Competency, rosterService } from '../../services/rosterService';
import { nextYear } from './commandCentreRules';

interface CompetencyRenewalRowProps {
  competency: Competency;
  name: string;
  reload: () => Promise<void>;
}

/** Somebody's certificate runs out; whoever has seen the new one enters it. */
export function CompetencyRenewalRow({ competency, name, reload }: CompetencyRenewalRowProps) {
  const { staffId, competencyId, label, expired, expiresAt } = competency;
  const [isOpen, setOpen] = useState(false);
  // Worked out on the first render only. The state belongs to the row and not to the form, so a
  // day that was changed is still there after Cancel and Re-certify.
  const [until, setUntil] = useState(() => nextYear(today()));
  const renew = useAction(
    async () => {
      // Both checks throw before any request is made, which makes them failures of the action,
      // shown by the ActionError in the row.
      if (!competencyId)
        throw new Error('This record does not say which competency it is, so it cannot be renewed here.');
      if (!until) throw new Error('Enter the day on which the new certificate expires.');
      // The day of certification is read when the button is pressed, not when the form was opened.
      await rosterService.grantCompetency(staffId, {
        competencyId,
        certifiedAt: today(),
        expiresAt: until,
      });
    },
    { reload: { reload }, done: `${label || 'Competency'} of ${name} renewed` },
  );
  return (
    <li className="cc-row">
      <Group justify="space-between" gap="xs">
        <Text size="sm">
          <b>{name}</b> — {label || 'competency'}{' '}
          <Tag color={expired ? 'critical' : 'warning'}>
            {expired ? 'expired' : `expires ${formatDay(expiresAt)}`}
          </Tag>
        </Text>
        {!isOpen && (
          <Button size="xs" variant="default" onClick={() => setOpen(true)}>
            Re-certify
          </Button>
        )}
      </Group>
      <ActionError of={renew} my="xs" />
      {isOpen && (
        <Group gap="xs" align="flex-end" mt="xs">
          <DateInput
            label="New expiry"
            w={160}
            min={today()}
            max=""
            value={until}
            onChange={event => setUntil(event.target.value)}
          />
          <Button
            size="xs"
            disabled={renew.busy}
            onClick={event => {
              // The parent is the Group that also holds the date field, which is how the check
              // reaches it. Wrapping the button in an element of its own would leave the field out
              // of the check, and a refused entry could go through with the last day held in
              // state.
              if (!holdsRefusedEntry(event.currentTarget.parentElement!)) void renew.run();
            }}
          >
            {renew.busy ? 'Saving…' : 'Confirm renewal'}
          </Button>
          <Button size="xs" variant="default" disabled={renew.busy} onClick={() => setOpen(false)}>
            Cancel
          </Button>
        </Group>
      )}
    </li>
  );
}
