import { Stack } from '@mantine/core';
import { useState } from 'react';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DepartmentQueueBoard } from '../shared/DepartmentQueueBoard';
import { DepartmentBookingCalendar } from './DepartmentBookingCalendar';
import { OpeningHours } from './OpeningHours';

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
  const openQueue = (chosen: string) => {
    setDay(chosen);
    setView('queue');
  };
  return (
    <Stack gap="sm">
      <OpeningHours departmentId={departmentId} canSetHours={canSetHours}>
        <ViewTabs
          label="View"
          value={view}
          onChange={setView}
          options={[
            { value: 'queue', label: 'Queue' },
            { value: 'calendar', label: 'Calendar' },
          ]}
        />
      </OpeningHours>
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
