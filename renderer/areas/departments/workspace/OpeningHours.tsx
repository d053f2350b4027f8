/*
 * Shows a department's opening hours as one line of text and opens an editor below it on request.
 * The hours are taken from the calendar answer, which is loaded per department. Whether that load
 * gave data or an error decides the wording and which button appears. The editor receives the same
 * hours together with the load's `reload`, so a change made there is read back into this text.
 */
import { Button, Group, Stack, Text } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { OpeningHoursEditor } from './OpeningHoursEditor';
import { hoursText } from './queueRules';

interface OpeningHoursProps {
  departmentId: string;
  canSetHours: boolean;
  /** Stands at the left. */
  children?: ReactNode;
}

/** When the department is open; whoever runs it changes that here. */
export function OpeningHours({ departmentId, canSetHours, children }: OpeningHoursProps) {
  const [editing, setEditing] = useState(false);
  const month = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.calendar(departmentId, undefined, undefined, signal),
    changes: ['enrolments'],
  });
  // Undefined while loading, after a failure and when none are set, so `month.data` has to be
  // tested before this is read as "none".
  const hours = month.data?.hours;
  // What could not be loaded is not "none", and must not be overwritten by the usual hours.
  const text = month.data
    ? hours
      ? `Opening hours: ${hoursText(hours)}`
      : 'No opening hours set'
    : month.error
      ? 'The opening hours could not be loaded.'
      : '';
  // Data counts before an error: where both are present, the hours stay on show and no retry is
  // offered.
  return (
    <Stack gap="sm">
      <Group justify="space-between" mih={26}>
        {children}
        <Group gap="xs">
          <Text size="sm" c="gray.7">
            {text}
          </Text>
          {Boolean(month.error) && !month.data && (
            <Button size="compact-sm" variant="subtle" onClick={() => void month.reload()}>
              Try again
            </Button>
          )}
          {canSetHours && month.data && !editing && (
            <Button size="compact-sm" variant="subtle" onClick={() => setEditing(true)}>
              {hours ? 'Change hours' : 'Set hours'}
            </Button>
          )}
        </Group>
      </Group>
      {editing && (
        <OpeningHoursEditor
          departmentId={departmentId}
          hours={hours}
          reload={month.reload}
          onClose={() => setEditing(false)}
        />
      )}
    </Stack>
  );
}
