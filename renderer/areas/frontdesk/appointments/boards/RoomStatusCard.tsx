/*
 * Lists rooms page by page, each with a detail and a status tag, both worded by boardRules.
 */
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { ShortPager } from '#ui/table/ShortPager';
import { usePageOf } from '#ui/table/usePageOf';
import { BoardSkeleton } from './BoardSkeleton';
import { type Room, roomDetail, roomStatusOf } from './boardRules';

interface RoomStatusCardProps {
  from: LoadedState<Room[]>;
  size: number;
}

/** Which consultation rooms are free. */
export function RoomStatusCard({ from, size }: RoomStatusCardProps) {
  return (
    <PageCard title="Rooms" flush>
      <Loaded
        from={from}
        skeleton={<BoardSkeleton size={size} />}
        failed="The rooms could not be loaded."
        empty={<EmptyState size="small" title="No rooms found" />}
      >
        {rooms => <Rooms rooms={rooms} size={size} />}
      </Loaded>
    </PageCard>
  );
}

/**
 * A component of its own because usePageOf is a hook, which may not be called inside the function
 * given to Loaded.
 */
function Rooms({ rooms, size }: { rooms: Room[]; size: number }) {
  const { shown, ...pager } = usePageOf(rooms, size);
  return (
    <>
      {shown.map((room, index) => {
        // The detail beside the name follows the status too: a room in use shows its occupant's
        // doctor, or a dash without one, and not the department.
        const status = roomStatusOf(room);
        return (
          <div key={room.id ?? index} className="ap-board-row">
            <span>
              <b>{room.name}</b>
              <small>{roomDetail(room)}</small>
            </span>
            <Tag color={status.color}>{status.label}</Tag>
          </div>
        );
      })}
      <ShortPager {...pager} />
    </>
  );
}
