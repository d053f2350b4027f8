/*
 * Shows the waiting walk-ins with their expected wait and opens the one that is clicked. The card
 * first turns the loaded appointments into queue entries and uses that one result for the count,
 * the empty check and the rows, so the three agree. Queue then pages the entries.
 */
import { UnstyledButton } from '@mantine/core';
import { idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import type { Appointment } from '../../services/appointment';
import { AppointmentStatus } from '../AppointmentStatus';
import { namesakesIn, shownDoctor } from '../appointmentNames';
import { type WalkInEntry, walkInEntries } from './boardRules';

interface WalkInQueueCardProps {
  from: LoadedState<Appointment[]>;
  size: number;
  onOpen: (appointment: Appointment) => void;
}

/** Who came without a booking and still waits, in their order. */
export function WalkInQueueCard({ from, size, onOpen }: WalkInQueueCardProps) {
  // Computed over the whole list before paging, since each wait adds up those ahead for the same
  // doctor: behind one checked-in patient of 30 minutes, the next waits 30. Stays undefined until
  // there is data, and the count with it.
  const queue = from.data && walkInEntries(from.data);
  return (
    <PageCard title="Walk-in queue" count={queue?.length} flush>
      <Loaded
        from={from}
        failed="The walk-in queue could not be loaded."
        isEmpty={() => queue?.length === 0}
        empty={<EmptyState type="user" size="small" title="Nobody is waiting" />}
      >
        {() => <Queue rows={queue ?? []} size={size} onOpen={onOpen} />}
      </Loaded>
    </PageCard>
  );
}

function Queue({
  rows,
  size,
  onOpen,
}: { rows: WalkInEntry[] } & Pick<WalkInQueueCardProps, 'size' | 'onOpen'>) {
  const { shown, ...pager } = usePageOf(rows, size);
  // Built from all rows, not from shown, so that a namesake on another page counts too.
  const numberOf = namesakesIn(rows);
  return (
    <>
      {shown.map(entry => (
        <UnstyledButton key={idOf(entry)} className="ap-board-row" onClick={() => onOpen(entry)}>
          <span>
            <b>{entry.name}</b>
            <small>{[numberOf(entry), shownDoctor(entry)].filter(Boolean).join(' · ')}</small>
          </span>
          <span className="ap-board-side">
            <AppointmentStatus of={entry} />
            <small title="Expected wait">{entry.waitTime}</small>
          </span>
        </UnstyledButton>
      ))}
      <ShortPager {...pager} />
    </>
  );
}
