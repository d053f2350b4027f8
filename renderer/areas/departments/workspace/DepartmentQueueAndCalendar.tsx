import { Button, Group, Stack, Text } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { ViewTabs } from '#ui/page/ViewTabs';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { DepartmentQueueBoard } from '../shared/DepartmentQueueBoard';
import { DepartmentBookingCalendar } from './DepartmentBookingCalendar';
import { OpeningHoursEditor } from './OpeningHoursEditor';
import { hoursText } from './queueRules';

interface DepartmentQueueAndCalendarProps {
  departmentId: string;
  canSetHours: boolean;
  onOpenEnrolment: (enrolmentId: string) => void;
}

/** Today's queue, the month's bookings, and when the department is open. */
export function DepartmentQueueAndCalendar(props: DepartmentQueueAndCalendarProps) {
  const { departmentId, canSetHours, onOpenEnrolment } = props;
  const [view, setView] = useState<'queue' | 'calendar'>('queue');
  const [day, setDay] = useState('');
  const [editing, setEditing] = useState(false);
  const month = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.calendar(departmentId, undefined, undefined, signal),
    changes: ['enrolments'],
  });
  const hours = month.data?.hours;
  // What could not be loaded is not "none", and must not be overwritten by the usual hours.
  const text = month.data
    ? hours
      ? `Opening hours: ${hoursText(hours)}`
      : 'No opening hours set'
    : month.error
      ? 'The opening hours could not be loaded.'
      : '';
  const openQueue = (chosen: string) => {
    setDay(chosen);
    setView('queue');
  };
  return (
    <Stack gap="sm">
      <Group justify="space-between">
        <ViewTabs
          label="View"
          value={view}
          onChange={setView}
          options={[
            { value: 'queue', label: 'Queue' },
            { value: 'calendar', label: 'Calendar' },
          ]}
        />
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
      {view === 'queue' ? (
        <DepartmentQueueBoard
          departmentId={departmentId}
          day={day}
          onDay={setDay}
          onOpenEnrolment={onOpenEnrolment}
        />
      ) : (
        <DepartmentBookingCalendar departmentId={departmentId} onQueue={openQueue} />
      )}
    </Stack>
  );
}
